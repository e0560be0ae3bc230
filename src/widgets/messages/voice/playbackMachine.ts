/** Where a note sounds. On its way to the ear it is silent, but for the person it plays. */
export type Place = 'paused' | 'playing' | 'to-ear' | 'at-ear';

export type PlaybackEvent =
  /** The element began or ceased to play, whoever wanted it. */
  | { kind: 'plays' | 'stops' | 'ends' }
  /** Silence is wanted, by the person or for another medium. */
  | { kind: 'interrupt' }
  /** The phone came to the ear. */
  | { kind: 'near' }
  /** It was taken away. `seconds` is how far the earpiece got, `interrupted` says that the app or the phone needs silence. */
  | { kind: 'far'; seconds: number | null; interrupted: boolean }
  | { kind: 'ear-plays' | 'ear-fails' | 'ear-ends' };

export type PlaybackCommand =
  | { do: 'play' | 'pause' | 'go-to-ear' | 'leave-ear' }
  | { do: 'seek'; seconds: number }
  | { do: 'finish'; wasEarpiece: boolean };

export interface PlaybackStep {
  place: Place;
  commands: PlaybackCommand[];
}

/** What happens next. An event that doesn't fit the place came late and changes nothing. */
export function afterPlaybackEvent(place: Place, event: PlaybackEvent): PlaybackStep {
  const isAway = place === 'to-ear' || place === 'at-ear';
  const stay = { place, commands: [] };
  const go = (next: Place, ...commands: PlaybackCommand[]) => ({ place: next, commands });

  switch (event.kind) {
    case 'plays':
      return place === 'paused' ? go('playing') : stay;
    case 'stops':
      return place === 'playing' ? go('paused') : stay;
    case 'ends':
      return place === 'playing' ? go('paused', { do: 'finish', wasEarpiece: false }) : stay;
    case 'interrupt':
      if (isAway) return go('paused', { do: 'leave-ear' });
      return place === 'playing' ? go('paused', { do: 'pause' }) : stay;
    case 'near':
      return place === 'playing' ? go('to-ear', { do: 'pause' }, { do: 'go-to-ear' }) : stay;
    case 'far': {
      const { seconds, interrupted } = event;
      const reached: PlaybackCommand[] = place === 'at-ear' && seconds !== null ? [{ do: 'seek', seconds }] : [];
      if (interrupted && place !== 'paused') return go('paused', ...reached, { do: 'pause' });
      return isAway ? go('playing', ...reached, { do: 'play' }) : stay;
    }
    case 'ear-plays':
      return place === 'to-ear' ? go('at-ear') : stay;
    case 'ear-fails':
      return isAway ? go('playing', { do: 'play' }) : stay;
    case 'ear-ends':
      return isAway ? go('paused', { do: 'finish', wasEarpiece: true }) : stay;
  }
}
