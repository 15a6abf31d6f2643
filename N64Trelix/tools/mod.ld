/* Code, constants and variables in one piece, zeroes behind it. */
SECTIONS {
    . = 0x81000000;
    .mod : ALIGN(16) { *(.text .text.*) *(.rodata .rodata.* .data .data.* .sdata .sdata.*) . = ALIGN(16); }
    .bss : ALIGN(16) { *(.bss .bss.* .sbss .sbss.* COMMON) . = ALIGN(16); }
    /DISCARD/ : { *(.MIPS.abiflags .reginfo .gnu.attributes .note* .comment .pdr .eh_frame) }
}
