import { expect, test } from 'vitest';
import { afterPlaybackEvent, type Place, type PlaybackEvent } from './playbackMachine';

const far = (seconds: number | null, interrupted = false): PlaybackEvent => ({ kind: 'far', seconds, interrupted });

test.each<[Place, PlaybackEvent, Place, string]>([
  ['playing', { kind: 'ends' }, 'paused', 'finish'],
  ['playing', { kind: 'interrupt' }, 'paused', 'pause'],
  // A paused note that is dragged to its end has not been listened to.
  ['paused', { kind: 'ends' }, 'paused', ''],

  ['playing', { kind: 'near' }, 'to-ear', 'pause, go-to-ear'],
  ['paused', { kind: 'near' }, 'paused', ''],
  // The element rests on the way to the ear, and the note counts as playing.
  ['to-ear', { kind: 'stops' }, 'to-ear', ''],
  ['to-ear', { kind: 'ear-plays' }, 'at-ear', ''],
  ['to-ear', { kind: 'ear-fails' }, 'playing', 'play'],
  // Too quick for the earpiece: where it would have been is not known.
  ['to-ear', far(3), 'playing', 'play'],
  ['playing', { kind: 'ear-plays' }, 'playing', ''],

  ['at-ear', far(3), 'playing', 'seek 3, play'],
  ['at-ear', far(null), 'playing', 'play'],
  ['at-ear', far(3, true), 'paused', 'seek 3, pause'],
  ['playing', far(3, true), 'paused', 'pause'],
  ['paused', far(3, true), 'paused', ''],
  ['at-ear', { kind: 'interrupt' }, 'paused', 'leave-ear'],
  ['at-ear', { kind: 'ear-ends' }, 'paused', 'finish'],
  ['at-ear', { kind: 'ear-fails' }, 'playing', 'play'],
])('%s, then %o: %s', (place, event, next, commands) => {
  const step = afterPlaybackEvent(place, event);
  expect(step.place).toBe(next);
  const texts = step.commands.map((command) => (command.do === 'seek' ? `seek ${command.seconds}` : command.do));
  expect(texts.join(', ')).toBe(commands);
});
