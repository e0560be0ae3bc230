/** The byte that opens each kind of block. */
export const BLOCK = { extension: 0x21, image: 0x2c, trailer: 0x3b } as const;

/** The byte that follows `BLOCK.extension`. */
export const EXTENSION = { graphicControl: 0xf9, application: 0xff } as const;

/** What happens to a frame's rectangle before the next frame is drawn. Any other value counts as `keep`. */
export const DISPOSAL = { keep: 1, clear: 2, restore: 3 } as const;

/** The name of the application extension that holds the loop count. */
export const LOOP_EXTENSION = 'NETSCAPE2.0';

export const HAS_COLOR_TABLE = 0x80;
export const IS_INTERLACED = 0x40;
export const NO_TRANSPARENCY = -1;
