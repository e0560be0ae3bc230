/** A readable file of a message. Its address is good until `release`, whatever else is opened meanwhile. */
export interface FileLease {
  /** An object URL, a "data:" address for SVG pictures, or the plain address of unencrypted media. */
  readonly url: string;
  /** Absent for unencrypted media. */
  readonly blob?: Blob;
  release(): void;
}
