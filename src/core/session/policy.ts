/** Where the layouts behave differently. The one session reads this record; no logic asks for the layout itself. */
export interface LayoutPolicy {
  /** The sign-in name is trimmed and loses one leading "@" before it is sent. */
  trimsLoginName: boolean;
}

export const compact: LayoutPolicy = { trimsLoginName: true };
export const wide: LayoutPolicy = { trimsLoginName: false };
