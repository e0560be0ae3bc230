/** Set by the build, from `public/version.json`. */
declare const __QEL_VERSION__: string;
declare const __QEL_VERSION_CODE__: number;
/** Base address that the shells use until their owner names another; empty in a build without one. */
declare const __QEL_DEFAULT_SERVER__: string;
