/** Set by the build. */
declare const __QEL_VERSION__: string;
/** Base address that the shells use until their owner names another; empty in a build without one. */
declare const __QEL_DEFAULT_SERVER__: string;
