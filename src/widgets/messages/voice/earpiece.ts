/*
 * Links one note to the shell's earpiece player and proximity sensor. Shell events are filtered by
 * the note's id and reach the listener as playback events or as progress in seconds; the owner
 * answers through `watch`, `play` and `stop`. `play` downloads the note and hands it over as
 * base64. The subscriptions start on opening and last until `release`.
 */
import { toBase64 } from '../../../../protocol/crypto/encoding';
import {
  isVoiceNoteProximitySupported,
  nativePlayVoiceNoteEarpiece,
  nativeStartVoiceNoteProximity,
  nativeStopVoiceNoteEarpiece,
  nativeStopVoiceNoteProximity,
  onNativeVoiceNoteEarpieceEnded,
  onNativeVoiceNoteEarpieceError,
  onNativeVoiceNoteEarpieceProgress,
  onNativeVoiceNoteProximity,
} from '../../../core/native/voiceNoteEarpiece';
import { fetchFile } from '../../../core/transfer/fetchFile';
import type { PlaybackEvent } from './playbackMachine';

/** The phone's speaker for the ear, as one note uses it. The shell plays there from the note's bytes. */
export interface Earpiece {
  /** Watches whether the phone is at the ear. */
  watch(on: boolean): void;
  /** Whether it plays now. `isWanted` is asked again once the bytes are there. */
  play(request: { url: string; seconds: number; rate: number; isWanted: () => boolean }): Promise<boolean>;
  /** Answers how far it got, in seconds. */
  stop(): Promise<number>;
  release(): void;
}

interface EarpieceListener {
  onEvent(event: PlaybackEvent): void;
  onProgress(seconds: number): void;
}

/**
 * Null where the shell lacks proximity support; the note then stays in its element.
 */
export type OpenEarpiece = (id: string, listener: EarpieceListener) => Earpiece | null;

export const openEarpiece: OpenEarpiece = (id, { onEvent, onProgress }) => {
  if (!isVoiceNoteProximitySupported()) return null;
  // Holds the promise, not the result, so a second `play` of the same address during the download
  // shares it.
  let file: { url: string; bytes: Promise<{ base64: string; mimeType: string } | null> } | null = null;

  const forThisNote =
    <Data extends { id?: string }>(listener: (data: Data) => void) =>
    (data: Data) => {
      // An event without an id reaches each open earpiece.
      if (!data.id || data.id === id) listener(data);
    };
  const subscriptions = [
    onNativeVoiceNoteProximity(
      forThisNote(({ near, positionMs, pausedByLifecycle, interrupted }) => {
        if (near) return onEvent({ kind: 'near' });
        // Zero is a real position. A missing, negative or non-finite one becomes null, and the
        // note goes on without a seek; 2500 ms becomes 2.5 s.
        const isKnown = positionMs !== undefined && Number.isFinite(positionMs) && positionMs >= 0;
        onEvent({
          kind: 'far',
          seconds: isKnown ? positionMs / 1000 : null,
          interrupted: Boolean(pausedByLifecycle || interrupted),
        });
      }),
    ),
    onNativeVoiceNoteEarpieceProgress(forThisNote(({ positionMs }) => onProgress(Math.max(0, positionMs / 1000)))),
    onNativeVoiceNoteEarpieceEnded(forThisNote(() => onEvent({ kind: 'ear-ends' }))),
    onNativeVoiceNoteEarpieceError(forThisNote(() => onEvent({ kind: 'ear-fails' }))),
  ];

  return {
    watch: (on) => void (on ? nativeStartVoiceNoteProximity(id) : nativeStopVoiceNoteProximity(id)),
    async play({ url, seconds, rate, isWanted }) {
      if (file?.url !== url) file = { url, bytes: fetchAudioAsBase64(url) };
      const bytes = await file.bytes;
      // A failed download is forgotten, so the next `play` fetches again.
      if (!bytes) file = null;
      // The phone may have left the ear during the download: then the shell isn't asked to play.
      if (!bytes || !isWanted()) return false;
      const positionMs = Math.round(seconds * 1000);
      const { started } = await nativePlayVoiceNoteEarpiece({ id, ...bytes, positionMs, playbackRate: rate });
      return started;
    },
    stop: async () => (await nativeStopVoiceNoteEarpiece()).positionMs / 1000,
    // Ends neither the sound nor the watching, so the note has to be interrupted first.
    release: () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    },
  };
};

async function fetchAudioAsBase64(url: string): Promise<{ base64: string; mimeType: string } | null> {
  try {
    const file = await fetchFile(fetch, url);
    return { base64: toBase64(new Uint8Array(await file.arrayBuffer())), mimeType: file.type || 'audio/webm' };
  } catch {
    return null;
  }
}
