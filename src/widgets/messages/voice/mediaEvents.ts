/**
 * How everything that sounds in the app gets along: one medium plays at a time, and all notes share one speed. Whoever
 * plays something takes part through these events of the window.
 */
interface MediaEvents {
  /** The id of what is about to play: everything else pauses. */
  'qel:media-play': string;
  'qel:playback-rate-changed': number;
  'qel:voice-autoplay': VoiceAutoplayDetail;
}

/** The id under which a call begins. What is tapped during the call sounds beside it. */
export const CALL_MEDIA_ID = 'call';

/** The note before this one has ended: its player starts it from the beginning. */
export interface VoiceAutoplayDetail {
  messageId: string;
  /** The same note may also show in another list. */
  playbackContext?: string;
  /** The note before it ended at the ear. Every start watches the proximity sensor, so this one goes there too. */
  wasEarpiece?: boolean;
}

// Logic that merely imports this also runs where there is no window.
const place: EventTarget = typeof window === 'undefined' ? new EventTarget() : window;

export function announceMedia<Name extends keyof MediaEvents>(name: Name, detail: MediaEvents[Name]): void {
  place.dispatchEvent(new CustomEvent(name, { detail }));
}

export function onMediaEvent<Name extends keyof MediaEvents>(
  name: Name,
  listener: (detail: MediaEvents[Name]) => void,
  signal?: AbortSignal,
): void {
  place.addEventListener(name, (event) => listener((event as CustomEvent<MediaEvents[Name]>).detail), { signal });
}
