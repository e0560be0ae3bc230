/** Something begun among others of its kind, such as a request. */
export interface Turn {
  /** Nothing was begun after it, and nothing cancelled it. */
  isLatest(): boolean;
  /**
   * Whether its answer may still be shown: not after the answer to a later one. Unlike `isLatest`, this also takes
   * answers while newer requests are still under way.
   */
  accept(): boolean;
}

/** Only the latest answer counts. */
export interface Latest {
  begin(): Turn;
  /** The turn that was begun last, for work that belongs to it and ends with it. */
  join(): Turn;
  /** Whatever is under way counts no more. */
  cancel(): void;
}

export function createLatest(): Latest {
  let begun = 0;
  let answered = 0;
  const join = (): Turn => {
    const turn = begun;
    return {
      isLatest: () => turn === begun,
      accept: () => {
        if (turn < answered) return false;
        answered = turn;
        return true;
      },
    };
  };
  return {
    begin: () => {
      begun += 1;
      return join();
    },
    join,
    cancel: () => {
      begun += 1;
      answered = begun;
    },
  };
}
