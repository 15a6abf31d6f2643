/* Every instruction by itself, with operands at the edges of what it takes. Writes a checksum for each instruction. */
typedef unsigned char u8;
typedef unsigned int u32;
typedef unsigned long long u64;
/* The convention that WHOLE relies on: operands arrive in $4, results in $5. The old results are
   loaded into $10 and $11 before the code and stored after it, so an instruction that changes part
   of a register, or nothing, shows what stayed. $6 points behind the two results, where 16 more
   bytes must be writable. */
typedef void Operation(const u64* operands, u64* results);

/* Reads two operands, does something with them and stores two results. Numbers: registers t0, t1 hold the operands, t2,
   t3 the results, a2 is the address of 16 bytes that may be written, and t4 is free. */
#define WHOLE(name, code)                                                                                               \
    extern Operation name;                                                                                              \
    __asm__(".text\n.align 4\n.globl " #name "\n.type " #name ",@function\n" #name ":\n.set push\n.set noreorder\n"       \
            ".set noat\n.set arch=vr4300\n.set gp=64\n"                                                                  \
            "ld $8,0($4)\nld $9,8($4)\nld $10,0($5)\nld $11,8($5)\naddiu $6,$5,16\n" code                                \
            "\nsd $10,0($5)\nsd $11,8($5)\njr $31\nnop\n.set pop\n.size " #name ",.-" #name "\n");
/* Loads the operands into $f0 and $f2 and the old first result into $f4, where the code leaves its
   answer. Storing $f4 isn't enough: WHOLE ends by storing $10 at the same place, so $10 must be
   loaded again from there. $11 stays free, and the comparisons count in it. */
#define FLOAT(name, code)                                                                                               \
    WHOLE(name, ".set fp=64\nldc1 $f0,0($4)\nldc1 $f2,8($4)\ndmtc1 $10,$f4\n" code "\nsdc1 $f4,0($5)\nld $10,0($5)")
/* Sums in $10 tell which paths ran. A taken branch adds 1 + 256 = 257: its delay slot runs, and 16
   and 4096 are passed over. Not taken, an ordinary branch adds 1 + 16 + 256 + 4096 = 4369, a
   likely one 4368, since it cancels its delay slot. */
#define LIKELY(name, branch)                                                                                            \
    WHOLE(name, branch ",1f\naddiu $10,$10,1\naddiu $10,$10,16\n1: addiu $10,$10,256\n" branch ",2f\nnop\n"              \
                       "addiu $10,$10,4096\n2: addiu $11,$11,1")

/* Each entry gives a kind, a name and the code, and W, F and B decide what becomes of them. Kinds
   0 and 1 take words, 2 and 3 longs, where 1 and 3 leave out divisors of 0; 4 and 5 take a long
   and an offset, for 5 an even one; 6 takes singles, 7 doubles. The order of entries is the order
   of checksums in the output. */
#define OPERATIONS(W, F, B)                                                                                             \
    /* words */                                                                                                         \
    W(0, addu, "addu $10,$8,$9") W(0, subu, "subu $10,$8,$9") W(0, add_, "addiu $4,$8,0\naddu $10,$4,$0")               \
    W(0, negu, "subu $10,$0,$9") W(0, addiu, "addiu $10,$8,-32768\naddiu $11,$9,32767")                                 \
    W(0, lui, "lui $10,0x8000\nlui $11,0x7fff") W(0, li, "addiu $10,$0,-5\nori $11,$0,0xfffe")                          \
    W(0, sll, "sll $10,$8,7\nsll $11,$9,31") W(0, srl, "srl $10,$8,7\nsrl $11,$9,31")                                   \
    W(0, sra, "sra $10,$8,7\nsra $11,$9,31") W(0, sll0, "sll $10,$8,0\nsrl $11,$9,0")                                   \
    W(0, sllv, "sllv $10,$8,$9") W(0, srlv, "srlv $10,$8,$9") W(0, srav, "srav $10,$8,$9")                              \
    W(0, mult, "mult $8,$9\nmflo $10\nmfhi $11") W(0, multu, "multu $8,$9\nmflo $10\nmfhi $11")                         \
    W(1, div, "div $0,$8,$9\nmflo $10\nmfhi $11") W(1, divu, "divu $0,$8,$9\nmflo $10\nmfhi $11")                       \
    /* all 64 bits */                                                                                                   \
    W(2, and_, "and $10,$8,$9\nandi $11,$8,0xf0f0") W(2, or_, "or $10,$8,$9\nori $11,$8,0xf0f0")                        \
    W(2, xor_, "xor $10,$8,$9\nxori $11,$8,0xf0f0") W(2, nor, "nor $10,$8,$9\nnor $11,$8,$0")                           \
    W(2, slt, "slt $10,$8,$9\nslt $11,$9,$0") W(2, sltu, "sltu $10,$8,$9\nsltu $11,$0,$9")                              \
    W(2, slti, "slti $10,$8,-1\nslti $11,$9,0x7fff") W(2, sltiu, "sltiu $10,$8,-1\nsltiu $11,$9,1")                     \
    W(2, daddu, "daddu $10,$8,$9\ndaddiu $11,$8,-32768") W(2, dsubu, "dsubu $10,$8,$9\ndsubu $11,$0,$9")                \
    W(2, dsll, "dsll $10,$8,9\ndsll32 $11,$9,31") W(2, dsrl, "dsrl $10,$8,9\ndsrl32 $11,$9,31")                         \
    W(2, dsra, "dsra $10,$8,9\ndsra32 $11,$9,31") W(2, dsllv, "dsllv $10,$8,$9") W(2, dsrlv, "dsrlv $10,$8,$9")         \
    W(2, dsrav, "dsrav $10,$8,$9") W(2, dmult, "dmult $8,$9\nmflo $10\nmfhi $11")                                       \
    W(2, dmultu, "dmultu $8,$9\nmflo $10\nmfhi $11") W(3, ddiv, "ddiv $0,$8,$9\nmflo $10\nmfhi $11")                    \
    W(3, ddivu, "ddivu $0,$8,$9\nmflo $10\nmfhi $11") W(2, mthi, "mthi $8\nmtlo $9\nmfhi $10\nmflo $11")                \
    /* memory: the second operand says where */                                                                         \
    W(4, sb, "sd $10,0($6)\nsd $11,8($6)\naddu $4,$6,$9\nsb $8,1($4)\nld $10,0($6)\nld $11,8($6)")                      \
    W(4, lb, "sd $8,0($6)\naddu $4,$6,$9\nlb $10,0($4)\nlbu $11,0($4)")                                                 \
    W(5, lh, "sd $8,0($6)\naddu $4,$6,$9\nlh $10,0($4)\nlhu $11,0($4)")                                                 \
    W(5, sh, "sd $10,0($6)\naddu $4,$6,$9\nsh $8,0($4)\nld $10,0($6)")                                                  \
    W(0, lw, "sd $8,0($6)\nlw $10,0($6)\nlw $11,4($6)") W(0, lwu, "sw $8,4($6)\nlwu $10,4($6)")                         \
    W(4, lwl, "sd $8,0($6)\nsd $8,8($6)\naddu $4,$6,$9\nlwl $10,1($4)\nlwr $11,1($4)")                                  \
    W(4, swl, "sd $10,0($6)\nsd $11,8($6)\naddu $4,$6,$9\nswl $8,1($4)\nld $10,0($6)\nld $11,8($6)")                    \
    W(4, swr, "sd $10,0($6)\nsd $11,8($6)\naddu $4,$6,$9\nswr $8,1($4)\nld $10,0($6)\nld $11,8($6)")                    \
    W(4, ldl, "sd $8,0($6)\nsd $8,8($6)\naddu $4,$6,$9\nldl $10,1($4)\nldr $11,1($4)")                                  \
    W(4, sdl, "sd $10,0($6)\nsd $11,8($6)\naddu $4,$6,$9\nsdl $8,1($4)\nld $10,0($6)\nld $11,8($6)")                    \
    W(4, sdr, "sd $10,0($6)\nsd $11,8($6)\naddu $4,$6,$9\nsdr $8,1($4)\nld $10,0($6)\nld $11,8($6)")                    \
    /* branches */                                                                                                      \
    B(2, beq, "beq $8,$9") B(2, bne, "bne $8,$9") B(2, blez, "blez $8") B(2, bgtz, "bgtz $8") B(2, bltz, "bltz $8")     \
    B(2, bgez, "bgez $8") B(2, beql, "beql $8,$9") B(2, bnel, "bnel $8,$9") B(2, blezl, "blezl $8")                     \
    B(2, bgtzl, "bgtzl $8") B(2, bltzl, "bltzl $8") B(2, bgezl, "bgezl $8") B(2, beqz, "beq $8,$0")                     \
    /* the delay slot changes what is compared */                                                                       \
    W(2, late, "bne $8,$9,1f\ndaddu $8,$9,$0\ndaddiu $10,$8,3\n1: daddu $11,$8,$10")                                    \
    W(2, shared, "beq $8,$9,1f\nnop\nb 2f\n1: daddiu $10,$10,1\ndaddiu $10,$10,2\n2: daddu $11,$10,$8")                 \
    /* floats */                                                                                                        \
    F(6, add_s, "add.s $f4,$f0,$f2") F(6, sub_s, "sub.s $f4,$f0,$f2") F(6, mul_s, "mul.s $f4,$f0,$f2")                  \
    F(6, div_s, "div.s $f4,$f0,$f2") F(6, mov_s, "mov.s $f4,$f2\nabs.s $f4,$f4") F(6, neg_s, "neg.s $f4,$f0")           \
    F(6, sqrt_s, "abs.s $f0,$f0\nsqrt.s $f4,$f0") F(7, add_d, "add.d $f4,$f0,$f2") F(7, sub_d, "sub.d $f4,$f0,$f2")     \
    F(7, mul_d, "mul.d $f4,$f0,$f2") F(7, div_d, "div.d $f4,$f0,$f2") F(7, mov_d, "mov.d $f4,$f2\nabs.d $f4,$f4")       \
    F(7, neg_d, "neg.d $f4,$f0") F(7, sqrt_d, "abs.d $f0,$f0\nsqrt.d $f4,$f0")                                          \
    F(6, cvt_d_s, "cvt.d.s $f4,$f0") F(7, cvt_s_d, "cvt.s.d $f4,$f0") F(0, cvt_s_w, "cvt.s.w $f4,$f0")                  \
    F(0, cvt_d_w, "cvt.d.w $f4,$f0") F(2, cvt_s_l, "cvt.s.l $f4,$f0") F(2, cvt_d_l, "cvt.d.l $f4,$f0")                  \
    F(6, cvt_w_s, "cvt.w.s $f4,$f0") F(7, cvt_w_d, "cvt.w.d $f4,$f0") F(6, cvt_l_s, "cvt.l.s $f4,$f0")                  \
    F(7, cvt_l_d, "cvt.l.d $f4,$f0") F(6, trunc_s, "trunc.w.s $f4,$f0") F(7, trunc_d, "trunc.w.d $f4,$f0")              \
    F(6, ceil_s, "ceil.w.s $f4,$f0") F(7, ceil_d, "ceil.w.d $f4,$f0") F(6, floor_s, "floor.w.s $f4,$f0")                \
    F(7, floor_d, "floor.w.d $f4,$f0")                                                                                  \
    F(6, c_eq_s, "c.eq.s $f0,$f2\nbc1t 1f\nnop\ndaddiu $11,$11,1\n1:") F(7, c_eq_d, "c.eq.d $f0,$f2\nbc1f 1f\nnop\ndaddiu $11,$11,1\n1:") \
    F(6, c_lt_s, "c.lt.s $f0,$f2\nbc1t 1f\nc.f.s $f0,$f0\ndaddiu $11,$11,1\n1: bc1tl 1f\ndaddiu $11,$11,2\n1:")         \
    F(7, c_lt_d, "c.olt.d $f0,$f2\nbc1tl 1f\ndaddiu $11,$11,1\n1:") F(6, c_le_s, "c.ole.s $f0,$f2\nbc1fl 1f\ndaddiu $11,$11,1\n1:") \
    F(7, c_le_d, "c.le.d $f0,$f2\nbc1t 1f\nnop\ndaddiu $11,$11,1\n1:")                                                  \
    F(6, rounding, "addiu $12,$0,1\nctc1 $12,$31\ncvt.w.s $f4,$f0\nmfc1 $11,$f4\naddiu $12,$0,2\nctc1 $12,$31\n"        \
                   "cvt.w.s $f4,$f0\nctc1 $0,$31")                                                                      \
    W(2, moves, "dmtc1 $8,$f6\nmtc1 $9,$f6\nmfc1 $10,$f6\ndmtc1 $9,$f8\ndmfc1 $11,$f8")

/* These assemble the functions, and LIST below refers to them. Both must make the same name, op_
   and the entry's. */
#define DEFINE_W(kind, name, code) WHOLE(op_##name, code)
#define DEFINE_F(kind, name, code) FLOAT(op_##name, code)
#define DEFINE_B(kind, name, code) LIKELY(op_##name, code)
OPERATIONS(DEFINE_W, DEFINE_F, DEFINE_B)

#define LIST(kind, name, code) {op_##name, kind},
static const struct {
    Operation* operation;
    /* Picks the operands in fill, the pairs that run_instructions skips and the form of NaN in
       one_form. */
    u32 kind;
} operations[] = {OPERATIONS(LIST, LIST, LIST)};

/* Sign-extended to 64 bits, as the processor's word instructions demand of their registers:
   (u64)-7LL is 0xFFFFFFFFFFFFFFF9. 31, 32 and 33 try shifts by register, which for words use just
   the low five bits. */
static const u64 words[] = {0, 1, 2, 5, 31, 32, 33, 0x7FFF, 0x8000, 0xFFFF, 0x12345678, 0x7FFFFFFF, (u64)-0x80000000LL,
                            (u64)-0x7FFFFFFFLL, (u64)-32768LL, (u64)-7LL, (u64)-1LL};
/* For instructions on whole registers. 0xFFFFFFFF and -1 agree in the lower half and differ in the
   upper, which an operation on 32 bits by mistake would miss. */
static const u64 longs[] = {0, 1, 7, 63, 64, 0xFFFFFFFF, 0x80000000, 0x7FFFFFFF, (u64)-0x80000000LL, 0x123456789ABCDEF0,
                            0x7FFFFFFFFFFFFFFF, 0x8000000000000000, 0xFFFFFFFF00000001, (u64)-2LL, (u64)-1LL};
/* Added to the address of the 16 scratch bytes. Where the code adds 1 more, offset 7 reaches byte
   8, so unaligned loads and stores also meet the second doubleword and still stay within the 16
   bytes. */
static const u64 offsets[] = {0, 1, 2, 3, 4, 5, 6, 7};
/* Halfwords at odd addresses raise an exception, so lh and sh get these. */
static const u64 even_offsets[] = {0, 2, 4, 6};
/* 2.5, 3.5 and -0.5 lie halfway, where rounding to nearest picks the even neighbour: 2, 4 and 0.
   The largest, 2147483000, becomes 2147483008 as a float and still fits a signed word. */
static const double doubles[] = {0.0, -0.0, 1.0, -1.0, 0.1, 2.7, -2.7, 2.5, 3.5, -0.5, 1e9, -123456.789, 2147483000.0, 1e-20};

/* Rounds to single precision, then gives the bits in the lower half with zeros above, where the .s
   instructions look for them: 0.1 becomes 0x3DCCCCCD. */
static u64 as_single(double value) {
    union {
        float value;
        u32 bits;
    } both;
    both.value = (float)value;
    return both.bits;
}
static u64 as_double(double value) {
    union {
        double value;
        u64 bits;
    } both;
    both.value = value;
    return both.bits;
}

/* Filled anew for each operation. 32 places hold the longest list, the 17 words. */
static u64 operands[2][32];
/* Writes the operands of one side, 0 for the first and 1 for the second, and returns their number.
   With kind 4 the first side gets the 15 longs and the second the 8 offsets, which makes 120
   pairs. */
static u32 fill(u32 which, u32 kind) {
    const u64* from = words;
    u32 count = sizeof words / 8, i;
    if (kind == 2 || kind == 3 || (kind == 4 && !which) || (kind == 5 && !which)) from = longs, count = sizeof longs / 8;
    else if (kind == 4) from = offsets, count = 8;
    else if (kind == 5) from = even_offsets, count = 4;
    /* Floats don't read `from`, so only the count has to change. */
    if (kind >= 6) count = sizeof doubles / 8;
    for (i = 0; i < count; ++i)
        operands[which][i] = kind == 6 ? as_single(doubles[i]) : kind == 7 ? as_double(doubles[i]) : from[i];
    return count;
}

/* What isn't a number has many forms. */
static u64 one_form(u64 result, u32 kind) {
    /* The shift drops the sign. Infinity gives exactly 0xFFE0000000000000 and is kept; above it
       lies a NaN, whose sign and fraction may differ between processors. */
    if (kind == 7 && (result << 1) > 0xFFE0000000000000) return 0x7FF8000000000000;
    /* The same for the lower half: 0xFFC00000 shifted is 0xFF800000, above infinity's 0xFF000000. */
    if (kind == 6 && (u32)(result << 1) > 0xFF000000) return 0x7FC00000;
    return result;
}

/* Memory operations write the bytes behind the results before they read them, so leftovers of an
   earlier one don't reach a checksum. */
static u64 results[6]; /* two results, and memory to work with */

u32 run_instructions(u8* out) {
    u32 i, a, b, r;
    for (i = 0; i < sizeof operations / sizeof *operations; ++i) {
        const u32 kind = operations[i].kind, firsts = fill(0, kind), seconds = fill(1, kind);
        /* Starts afresh for each operation, so a difference in the output points to one entry. */
        u32 hash = 0x811C9DC5;
        for (a = 0; a < firsts; ++a)
            for (b = 0; b < seconds; ++b) {
                u64 pair[2];
                pair[0] = operands[0][a], pair[1] = operands[1][b];
                /* Dividing by zero leaves hi and lo undefined, so there is nothing to compare. For
                   words 17 * 16 = 272 pairs remain. */
                if ((kind == 1 || kind == 3) && pair[1] == 0) continue;
                /* Set before each call, as the last one has overwritten them and the operation
                   starts from them. */
                results[0] = 0x0123456789ABCDEF, results[1] = 0x1122334455667788;
                operations[i].operation(pair, results);
                for (r = 0; r < 2; ++r) {
                    const u64 result = one_form(results[r], kind);
                    /* Multiplying after each xor makes the order count, so exchanged halves show
                       too. */
                    hash = (hash ^ (u32)result) * 0x01000193;
                    hash = (hash ^ (u32)(result >> 32)) * 0x01000193;
                }
            }
        for (r = 0; r < 4; ++r) *out++ = (u8)(hash >> (24 - 8 * r));
    }
    /* `out` has moved on, so the length comes from i, which now is the number of operations. */
    return 4 * i;
}
