/** How microphone and sound hang together: whoever hears nothing doesn't speak either. */
export interface Muting {
  muted: boolean;
  deafened: boolean;
  /** There is no microphone. */
  isListenOnly: boolean;
  /** Ends with the silence that brought it. */
  isMutedByDeafening: boolean;
}

export function setMuted(state: Muting, muted: boolean): Muting {
  if (state.isListenOnly) return { ...state, muted: true };
  return { ...state, muted, deafened: state.deafened && muted, isMutedByDeafening: false };
}

export function setDeafened(state: Muting, deafened: boolean): Muting {
  if (deafened)
    return { ...state, deafened, muted: true, isMutedByDeafening: state.isMutedByDeafening || !state.muted };
  const muted = state.isListenOnly || (state.muted && !state.isMutedByDeafening);
  return { ...state, deafened, muted, isMutedByDeafening: false };
}

export function gainMicrophone(state: Muting): Muting {
  return { ...state, isListenOnly: false, muted: state.deafened, isMutedByDeafening: state.deafened };
}

export function loseMicrophone(state: Muting): Muting {
  return { ...state, isListenOnly: true, muted: true };
}
