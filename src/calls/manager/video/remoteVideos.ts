/*
 * Keeps the video tracks that have arrived and tells which is whose camera or screen. Tracks are
 * stored unsorted, and `list` groups them by sender and sorts them by that sender's report at the
 * time of the call. So a track and the report about it may come in either order.
 */
import type { VoiceParticipant } from '../../../../protocol/calls';
import type { Arrival } from '../connection/peers';

export type VideoKind = 'camera' | 'screen';

export interface RemoteVideo {
  socketId: string;
  userId: string;
  kind: VideoKind;
  /** Only the picture: the sound of a screen is played with the voices. */
  stream: MediaStream;
}

type VideoReport = Pick<VoiceParticipant, 'video' | 'screenSharing' | 'cameraStreamId' | 'screenStreamId'>;

interface Picture {
  socketId: string;
  streamId: string;
  stream: MediaStream;
}

/** The pictures that others send, sorted by what they report of themselves. */
export class RemoteVideos {
  readonly #getParticipant: (socketId: string) => VoiceParticipant | undefined;
  readonly #pictures = new Map<MediaStreamTrack, Picture>();

  constructor(getParticipant: (socketId: string) => VoiceParticipant | undefined) {
    this.#getParticipant = getParticipant;
  }

  add({ socketId, track, streamId }: Arrival): void {
    // The new MediaStream has an id of its own, so the sender's `streamId` is kept beside it for
    // matching. Made once here, it stays the same object in every list.
    this.#pictures.set(track, { socketId, streamId, stream: new MediaStream([track]) });
  }

  remove(track: MediaStreamTrack): void {
    this.#pictures.delete(track);
  }

  removePeer(socketId: string): void {
    for (const [track, picture] of this.#pictures) {
      if (picture.socketId === socketId) this.remove(track);
    }
  }

  list(): RemoteVideo[] {
    const pictures = [...this.#pictures.values()];
    return [...new Set(pictures.map(({ socketId }) => socketId))].flatMap((socketId) => {
      const sender = this.#getParticipant(socketId);
      // The pictures of an unknown sender stay stored and appear once the participant is known.
      if (!sender) return [];
      const own = pictures.filter((picture) => picture.socketId === socketId);
      const kinds = sortVideos(
        own.map(({ streamId }) => streamId),
        sender,
      );
      return (['camera', 'screen'] as const).flatMap((kind) => {
        // Without a stream of this kind the index is -1, which gives undefined and so no entry.
        const picture = own[kinds.indexOf(kind)];
        return picture ? [{ socketId, userId: sender.userId || socketId, kind, stream: picture.stream }] : [];
      });
    });
  }
}

/** What each stream shows; null for what its sender has switched off. */
export function sortVideos(streamIds: string[], sender: VideoReport): (VideoKind | null)[] {
  const { video, screenSharing, cameraStreamId, screenStreamId } = sender;
  const kinds = streamIds.map((id): VideoKind | null => {
    if (screenSharing && id === screenStreamId) return 'screen';
    return video && id === cameraStreamId ? 'camera' : null;
  });
  // Not every sender names them.
  for (const [index, kind] of kinds.entries()) {
    if (kind) continue;
    // Looks at `kinds` as changed so far: two nameless streams become camera, then screen, and a
    // third stays null. With ids '?' and 'c', a camera named 'c' and a nameless screen, '?'
    // becomes the screen.
    if (video && !cameraStreamId && !kinds.includes('camera')) kinds[index] = 'camera';
    else if (screenSharing && !screenStreamId && !kinds.includes('screen')) kinds[index] = 'screen';
  }
  return kinds;
}
