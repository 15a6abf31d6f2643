// How bright a picture is: 64 bins, the first for black.
const uint binCount = 64u;
