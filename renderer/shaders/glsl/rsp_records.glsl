// Records that the console's geometry processor works with. Arrays of scalars, since vectors would be padded.
struct RSPViewport { float scale[3], translate[3]; };
struct RSPFog { float mul, offset; };
struct RSPLight { float posDir[3], col[3], colc[3]; uint kc, kl, kq; };
struct RSPLookAt { float x[3], y[3]; };
struct Transform { vec4 rows[4]; };

vec3 vector(float v[3]) { return vec3(v[0], v[1], v[2]); }

// Points and directions are rows, multiplied from the left.
vec4 apply(vec4 v, Transform m) { return v.x * m.rows[0] + v.y * m.rows[1] + v.z * m.rows[2] + v.w * m.rows[3]; }
