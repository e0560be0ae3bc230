/*
 * Plays a voice note, the standalone player and the party's engine against each other in a browser
 * and checks which of them sounds after each step. The tests write records straight into the
 * party's store through `receiveRecord`, with a higher `seq` for each new one, and read the result
 * by polling, since playback starts and stops with a delay. They share the module's players and
 * stores, so the hooks attach the element and fill the queue before each test and undo that
 * afterwards.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { normalizePartyState } from '../../../protocol/media/normalizeParty';
import { callStore, outsideOfCall } from '../../calls/session/callState';
import { NoteRecorder } from '../../widgets/messages/recorder/noteRecorder';
import { Playback } from '../../widgets/messages/voice/playback';
import { sampleVoice } from '../../widgets/testing/sampleVoice';
import { getSharedStandalonePlayerEngine } from '../engine/sharedPlayer';
import { selectIsHeld } from './partyState';
import { partyEngine, watchParty } from './watchParty';

const url = URL.createObjectURL(sampleVoice(60));
const player = getSharedStandalonePlayerEngine();
const note = new Playback();
/**
 * Muted, because browsers may refuse to start audible sound without a tap.
 */
const element = Object.assign(new Audio(url), { muted: true });

const party = normalizePartyState({
  party: {
    id: 'evening',
    name: 'Вечер',
    hostUserId: 'anna',
    members: [{ userId: 'anna', isHost: true, online: true }],
    queue: [{ id: 'song', title: 'Песня', kind: 'audio', src: 'https://a.example/song.mp3', duration: 60 }],
    playback: { playing: true, currentIndex: 0, currentTrackId: 'song' },
  },
})?.party;

/** The server's record, as everybody in the party gets it. */
function receiveRecord(seq: number): void {
  if (!party) throw new Error('The sample is no party');
  // The local sample takes the place of the queue's source, and the party's time counts from now.
  const queue = party.queue.map((track) => ({ ...track, src: url, originalSrc: url }));
  const playback = { ...party.playback, seq, updatedAtMs: Date.now() };
  watchParty.store.setState({ userId: 'anna', party: { ...party, queue, playback } });
}

const sounding = () => ({
  note: note.isPlaying,
  player: player.getState().playing,
  party: partyEngine.getState().playing,
});
/**
 * The computed key comes last and overrides its `false`: `note` gives `{ note: true, player:
 * false, party: false }`.
 */
const onlySounds = (name: keyof ReturnType<typeof sounding>) =>
  expect.poll(sounding).toEqual({ note: false, player: false, party: false, [name]: true });

let detach: (() => void) | undefined;
beforeEach(() => {
  detach = note.attach(element);
  player.addFiles([new File([sampleVoice(60)], 'song.wav')]);
});
afterEach(() => {
  detach?.();
  player.clearQueue();
  watchParty.store.setState({ party: null });
  callStore.setState(outsideOfCall);
});

it('what starts last is the only thing that sounds', async () => {
  note.play();
  await onlySounds('note');
  await player.play();
  await onlySounds('player');
  receiveRecord(1);
  await onlySounds('party');
  note.play();
  await onlySounds('note');
});

it('another sound pauses the party on this device alone, until the person or the party goes on', async () => {
  receiveRecord(1);
  await onlySounds('party');
  note.play();
  await onlySounds('note');
  expect(watchParty.store.getState().party?.playback).toMatchObject({ playing: true, seq: 1 });

  watchParty.togglePlayPause();
  await onlySounds('party');
  note.play();
  await onlySounds('note');
  // A record newer than the held `seq` 1 ends the pause without any action here.
  receiveRecord(2);
  await onlySounds('party');
});

it('what others start in the party stays out of a note that is being recorded', async () => {
  const recorder = new NoteRecorder('voice');
  await recorder.open();
  receiveRecord(1);
  await onlySounds('party');
  recorder.start();
  await expect.poll(sounding).toEqual({ note: false, player: false, party: false });

  receiveRecord(2);
  // Waits until the new record is held in its turn; without this, the silence checked next might
  // only mean that the record hasn't been handled yet.
  await expect.poll(() => selectIsHeld(watchParty.store.getState())).toBe(true);
  expect(sounding()).toEqual({ note: false, player: false, party: false });
  recorder.close();
  receiveRecord(3);
  await onlySounds('party');
});

it('a call silences what sounded before it, and not what is started in it', async () => {
  await player.play();
  callStore.setState({ roomId: 'workshop', connecting: true });
  await expect.poll(sounding).toEqual({ note: false, player: false, party: false });
  callStore.setState({ connecting: false, joined: true });
  await player.play();
  await onlySounds('player');
});
