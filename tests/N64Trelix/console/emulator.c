/* Runs one of the programs in the emulator and writes what it found out to standard output. */
unsigned run_programs(unsigned char* to, unsigned rounds);
unsigned run_labels(unsigned char* to);
unsigned run_instructions(unsigned char* to);

#if _MIPS_SIM == _ABIO32
enum { system_write = 4004, system_exit = 4001 };
#else
enum { system_write = 6001, system_exit = 6058 };
#endif

static unsigned char results[65536];
static void call(int number, int a, const void* b, int c) {
    register int v0 __asm__("$2") = number;
    register int a0 __asm__("$4") = a;
    register const void* a1 __asm__("$5") = b;
    register int a2 __asm__("$6") = c;
    register int a3 __asm__("$7") = 0;
    /* The kernel reports failure in a3, so it is an output too, and the listed temporaries may be
       lost. */
    __asm__ volatile("syscall" : "+r"(v0), "+r"(a3) : "r"(a0), "r"(a1), "r"(a2)
                     : "$1", "$3", "$8", "$9", "$10", "$11", "$12", "$13", "$14", "$15", "$24", "$25", "memory");
}
/* The program's entry. It has no caller to return to, so it must end with system_exit. RUN's value
   is the number of bytes to write. */
void __start(void) {
    call(system_write, 1, results, RUN(results));
    call(system_exit, 0, 0, 0);
}
