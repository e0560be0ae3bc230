import { markOpaque } from './webmAlpha';
import { markAudioKeyFrames } from './webmKeyFrames';

export type NoteMode = 'voice' | 'video_note';

/** A finished recording. It needs nothing of the recorder any more, so it can wait until it is sent. */
export interface RecordedNote {
  recording: Blob;
  /** In seconds, not rounded. */
  duration: number;
}

const FORMATS: Record<NoteMode, string[]> = {
  video_note: ['video/webm;codecs=vp8,opus', 'video/webm;codecs=vp9,opus', 'video/webm', 'video/mp4'],
  voice: ['audio/webm;codecs=opus', 'audio/ogg;codecs=opus', 'audio/webm', 'audio/ogg', 'audio/mp4', 'audio/aac'],
};

/** Nothing means the recorder's own choice. */
export function chooseFormat(mode: NoteMode, isSupported: (type: string) => boolean): string | undefined {
  return FORMATS[mode].find(isSupported);
}

/** The recording as every browser can play it. When it can't be read for that, it stays as it was recorded. */
export async function makePortable(recording: Blob): Promise<Blob> {
  try {
    const bytes = new Uint8Array(await recording.arrayBuffer());
    const changes = [markAudioKeyFrames(bytes), markOpaque(bytes)];
    return changes.includes(true) ? new Blob([bytes], { type: recording.type }) : recording;
  } catch {
    return recording;
  }
}

export function finishNote(mode: NoteMode, chunks: Blob[], recordedType: string, ms: number): RecordedNote {
  const type = recordedType || (mode === 'video_note' ? 'video/webm' : 'audio/webm');
  return { recording: new Blob(chunks, { type }), duration: Math.max(1, ms / 1000) };
}
