import { useMediaPlayerEngine } from '../../engine/useMediaPlayerEngine';
import { selectCanControl, selectIsHeld, selectOwnMember, selectSeekTarget, selectShowsPlaying } from '../partyState';
import { youTubeVideoOf } from '../partyTracks';
import { useParty } from '../useParty';
import { partyEngine, watchParty } from '../watchParty';

/** What the keys show. The party's record decides, not this device's player, except after a pause on this device alone. */
export function usePartyPlayback() {
  const canControl = useParty(selectCanControl);
  const isHeld = useParty(selectIsHeld);
  return {
    canControl,
    /** Whether the play key does what it shows. Otherwise it only asks the host. */
    canToggle: canControl || isHeld,
    playing: useParty(selectShowsPlaying),
    pauseRequested: useParty((state) => selectOwnMember(state)?.pauseRequested ?? false),
  };
}

/** Changes several times a second: only for the smallest components. */
export function useShownTime(): { position: number; duration: number } {
  const seekTarget = useParty(selectSeekTarget);
  const youTubeTime = useParty((state) => (state.youTubeVideoId ? state.youTubeTime : null));
  const youTubeDuration = useParty((state) => state.youTubeDuration);
  const currentTime = useMediaPlayerEngine(partyEngine, (state) => state.currentTime);
  const duration = useMediaPlayerEngine(partyEngine, (state) => state.duration);
  return { position: seekTarget ?? youTubeTime ?? currentTime, duration: youTubeDuration || duration };
}

/** The frame of a service other than YouTube. Only its own controls drive it. */
export function useOtherEmbedUrl(): string | null {
  return useMediaPlayerEngine(
    partyEngine,
    ({ currentTrack: track }) => (!youTubeVideoOf(track) && track?.embedUrl) || null,
  );
}

export const seekParty = (currentTime: number) => watchParty.sendPlaybackAction({ action: 'seek', currentTime });

export const holdSeekBar = (seekBarHeld: boolean) => watchParty.setView({ seekBarHeld });
