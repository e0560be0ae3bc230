/*
 * Builds tracks and player states for tests, using the real selectEntry so that index, track and
 * loading flag agree.
 */
import { INITIAL_STATE, type MediaPlayerState, type MediaTrack, type StateChange } from '../playerState';
import { selectEntry } from '../queue';

export function sampleTrack(id: string, fields: Partial<MediaTrack> = {}): MediaTrack {
  return { id, title: id, artist: '', kind: 'audio', src: `https://a.example/${id}`, isObjectUrl: false, ...fields };
}

/** Each letter is a track; the capital one is current. */
export function sampleState(letters: string, fields: StateChange = {}): MediaPlayerState {
  const queue = [...letters.toLowerCase()].map((id) => sampleTrack(id));
  // Without a capital the search gives -1, which selectEntry turns into a queue with no current
  // track. `fields` come last and override even what it set.
  return { ...INITIAL_STATE, ...selectEntry(queue, letters.search(/[A-Z]/)), ...fields };
}
