/*
 * Turns the party's state and the engine's into two flat records: a summary for the session's
 * status store and a smaller report for the shell. A change in either source rebuilds both, and
 * each is compared with the one before, so a change that touches neither record ends here.
 */
import { shallow } from 'zustand/vanilla/shallow';
import type { WatchPartyState } from '../../core/native/shellWindow';
import type { PartyContext } from './partyContext';
import { selectPauseRequestCount, selectShowsPlaying, selectVoiceList } from './partyState';
import { type ActivePartySummary, partyStatusOf } from './partyStatus';

/** Tells the layouts' banners and the Android shell of the open party, only when something that they show changes. */
export function publishSummary({ session, store, engine, reportToShell }: PartyContext): void {
  const status = partyStatusOf(session).store;
  // The first comparison runs against this, so a party that isn't open sends the shell nothing.
  let reported: WatchPartyState = { active: false };

  function publish(): void {
    const state = store.getState();
    const { party } = state;
    const { currentTrack, playing } = engine.getState();
    const summary: ActivePartySummary | null = party && {
      id: party.id,
      name: party.name,
      hostUserId: party.hostUserId,
      controlMode: party.controlMode,
      playing: selectShowsPlaying(state),
      trackTitle: currentTrack?.title ?? '',
      memberCount: party.members.length,
      voiceCount: selectVoiceList(state).length,
      pauseRequestedCount: selectPauseRequestCount(state),
    };
    // The comparison goes one level deep. A list or object built anew among the fields would
    // differ on every run.
    if (!shallow(summary, status.getState().summary)) status.setState({ summary });

    // Without a track the title is empty, and the shell gets the party's name.
    const report: WatchPartyState = summary
      ? {
          active: true,
          hasVideo: currentTrack?.kind === 'video',
          title: summary.trackTitle || summary.name,
          playing: summary.playing || playing,
        }
      : { active: false };
    if (!shallow(report, reported)) reportToShell(report);
    reported = report;
  }

  store.subscribe(publish);
  engine.subscribe(publish);
}
