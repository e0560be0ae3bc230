/** The longest sealed text of a message, in characters as sent. Longer ones would cut the connection. */
export const MAX_MESSAGE_TEXT = 64 * 1024;

/** The largest attachment of a user without the developer role. */
export const MAX_NON_DEV_FILE_BYTES = 5 * 1024 * 1024 * 1024;

/** Attachments from this size on travel in chunks. */
export const CHUNKED_UPLOAD_THRESHOLD = 2 * 1024 * 1024;

/** Plain bytes in one chunk of a large attachment. */
export const QEL2_CHUNK_PLAIN_SIZE = 4 * 1024 * 1024;

/** What each chunk adds to its plain bytes: length, initialisation vector, tag. */
export const QEL2_CHUNK_OVERHEAD = 32;

export const QEL2_HEADER_BYTES = 16;

export const MAX_STICKER_BYTES = 10 * 1024 * 1024;

/** The largest picture of a profile or a room. */
export const MAX_PICTURE_BYTES = 20 * 1024 * 1024;

/**
 * The most pixels of a picture that others see without a tap. Clients bring still ones to as many as 2048 × 2048, in any
 * shape; the rest is for rounding.
 */
export const MAX_SHOWN_PIXELS = 2100 * 2100;

/** The same where it takes a tap. A photo of 50 megapixels just fits. */
export const MAX_PHOTO_PIXELS = 8192 * 6400;

/** What waits on a device for longer doesn't go out by itself: the server has forgotten by then what it has received. */
export const LONGEST_ABSENCE_MS = 30 * 24 * 60 * 60 * 1000;

/** The longest sealed text by which members test a group's secret: they load one of each author. */
export const MAX_KEY_PROOF = 1024;

/** Of members who wait for the secret of a group: so many are named at once. */
export const MAX_KEY_REQUESTS = 50;
