/*
 * Plays real sound in a browser through the players of a chat, the bar above them and the one
 * globalVoicePlayer, and checks that they agree on what is heard. openChat renders Chat with
 * sample notes and hands back the ways to leave it, return and sign out, along with a count of the
 * files held. As time really passes, the tests wait for a state or compare positions with a bound
 * instead of expecting exact moments.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Message } from '../../../protocol/records';
import type { SessionAbility } from '../../core/session/session';
import { SessionProvider } from '../session/SessionProvider';
import { GlobalVoiceMiniPlayer } from './GlobalVoiceMiniPlayer';
import { globalVoicePlayer } from './globalVoicePlayer';
import { announceMedia } from './mediaEvents';
import { savePlaybackRate } from './playbackRate';
import { sampleNotes } from './sampleNotes';
import { sampleVoice } from './sampleVoice';
import { VideoNoteBubble } from './VideoNoteBubble';
import { VoiceNotePlayer } from './VoiceNotePlayer';
import { listVoiceNotes } from './voiceQueue';

// Sound and pictures take their time on a busy machine.
const PATIENCE = { timeout: 10_000 };
// One test may wait several times, up to ten seconds each, so its own limit has to be well above
// that.
vi.setConfig({ testTimeout: 60_000 });
const see = (place: Locator) => expect.element(place, PATIENCE);
const soon = (check: () => void) => vi.waitFor(check, PATIENCE);

const bar = page.getByTestId('bar');
const note = (id: string) => page.getByTestId(id);

// The player and the saved speed outlive a rendered page. Without this a note would sound on into
// the next test, and the 1.5x of the first test would stay.
afterEach(() => {
  globalVoicePlayer.stop();
  savePlaybackRate(1);
});

type Samples = ReturnType<typeof sampleNotes>;

/**
 * Closing the chat takes away only the messages. The bar and the session stay, as when somebody
 * walks to another screen while a note plays.
 */
function Chat({ messages, session, urlOf, isOpen }: Samples & { isOpen: boolean }) {
  const list = { kind: 'chat', roomId: 'room', roomName: 'Ладога', messages } as const;
  return (
    <SessionProvider session={session}>
      <div data-testid="bar">
        <GlobalVoiceMiniPlayer />
      </div>
      {isOpen &&
        messages.map((message) => (
          <div key={message.id} data-testid={message.id}>
            <VoiceNotePlayer
              message={message}
              playbackContext="chat:room"
              fileUrl={urlOf(message)}
              roomName="Ладога"
              isOwn={false}
              onPlay={() => globalVoicePlayer.setQueue('chat:room', listVoiceNotes(session, list))}
            />
          </div>
        ))}
    </SessionProvider>
  );
}

async function openChat(notes: Partial<Message>[]) {
  // Leases per message: opening adds one, releasing takes one away. A message counts as held while
  // its number is above zero.
  const held = new Map<string, number>();
  const count = (id: string, change: number) => void held.set(id, (held.get(id) ?? 0) + change);
  const abilities: SessionAbility[] = [];
  const markMessageListened = vi.fn();
  const samples = sampleNotes(notes, {
    registerAbility: (ability) => {
      abilities.push(ability);
      return () => undefined;
    },
    markMessageListened,
    // It reads samples, which is assigned only when sampleNotes returns. That works because files
    // are opened after rendering, not while the samples are made.
    openFile: async (message) => {
      count(message.id, 1);
      return { url: samples.urlOf(message), release: () => count(message.id, -1) };
    },
  });
  const screen = await render(<Chat {...samples} isOpen />);

  return {
    leave: () => screen.rerender(<Chat {...samples} isOpen={false} />),
    comeBack: () => screen.rerender(<Chat {...samples} isOpen />),
    signOut: () => {
      for (const ability of abilities) ability.onEnd?.();
    },
    /** Messages whose files the player holds. */
    held: () => [...held].filter(([, leases]) => leases > 0).map(([id]) => id),
    markMessageListened,
    // Finds the audio element of a message's own player, so it works only while the chat is open.
    // The element with which globalVoicePlayer goes on is not in the page.
    element: (id: string) => note(id).element().querySelector('audio') as HTMLAudioElement,
  };
}

const play = (place: typeof bar) => place.getByRole('button', { name: 'Воспроизвести' });
const pause = (place: typeof bar) => place.getByRole('button', { name: 'Пауза' });

test('a note plays from where its wave is tapped, at the common speed, and the bar commands it', async () => {
  const { element } = await openChat([{ duration: 20 }, { duration: 20, senderDisplayName: 'Тимур' }]);
  await note('note-1').getByTitle('Перемотать').click(); // in its middle
  await see(bar.getByText('Марина Ветрова')).toBeVisible();
  // The middle of 20 seconds is about 10. The bound of 9 leaves room for where exactly the tap
  // lands.
  expect(element('note-1').currentTime).toBeGreaterThan(9);
  await bar.getByRole('button', { name: 'Скорость воспроизведения 1x' }).click();
  // The speed holds for all notes, so the one that is not playing has it too.
  expect([element('note-1').playbackRate, element('note-2').playbackRate]).toEqual([1.5, 1.5]);

  await pause(bar).click();
  await see(play(note('note-1'))).toBeVisible();
  expect(element('note-1').paused).toBe(true);

  // The first note has to sound again, or the second would have nothing to silence.
  await play(bar).click();
  await play(note('note-2')).click();
  await see(bar.getByText('Тимур')).toBeVisible();
  expect([element('note-1').paused, element('note-2').paused]).toEqual([true, false]);

  await bar.getByRole('button', { name: 'Закрыть плеер' }).click();
  await see(bar.getByRole('button')).not.toBeInTheDocument();
  // Closing the bar calls stop, which rewinds the note as well as pausing it.
  expect([element('note-2').paused, element('note-2').currentTime]).toEqual([true, 0]);
});

test('a running note outlives its chat, and the next ones follow', async () => {
  // The tap starts the first note at about 2 of its 4 seconds, which leaves time to close the chat
  // while it plays. The other two are short, so the list soon runs out.
  const { leave, held, markMessageListened } = await openChat([{ duration: 4 }, { duration: 0.2 }, { duration: 0.3 }]);
  await note('note-1').getByTitle('Перемотать').click();
  await see(pause(bar)).toBeVisible();
  await leave();
  await soon(() => expect(globalVoicePlayer.getState().currentTime).toBeGreaterThan(2));
  await see(pause(bar)).toBeVisible();
  expect(held()).toEqual(['note-1']);

  // 0.2 seconds before the end: the note finishes by itself, and playNext goes through the rest of
  // the queue.
  globalVoicePlayer.seek(3.8);
  await soon(() => expect(globalVoicePlayer.getState()).toMatchObject({ track: { messageId: 'note-3' } }));
  await see(play(bar)).toBeVisible();
  // The last note lasts 0.3 seconds, which shows as 0:00.
  await see(bar.getByText('0:00 / 0:00')).toBeVisible();
  // The first note is missing here: it was started by hand, and playNext marks only the notes it
  // starts itself.
  expect(markMessageListened.mock.calls).toEqual([
    ['note-2', 'room'],
    ['note-3', 'room'],
  ]);
  // Opening the file of a new track releases the one before, so just the last is still held.
  expect(held()).toEqual(['note-3']);
});

test('a note that is paused when its chat is left goes on from there, on the chosen device', async () => {
  localStorage.setItem('qel_audio_output', 'kitchen');
  // No such device exists here, so the real call would fail. The spy also remembers on which
  // element each call was made.
  const setSinkId = vi.spyOn(HTMLMediaElement.prototype, 'setSinkId').mockResolvedValue();
  const { leave } = await openChat([{ duration: 20 }]);
  await note('note-1').getByTitle('Перемотать').click();
  await pause(bar).click();
  await leave();
  await play(bar).click();
  // The note was handed over at rest at about 10 seconds. A position beyond that shows that it did
  // not begin anew.
  await soon(() => expect(globalVoicePlayer.getState().currentTime).toBeGreaterThan(10));
  // An element outside the page is the global player's own, as it is created by new Audio() and
  // not inserted. The filter leaves out the calls for the players in the chat.
  const outsidePage = setSinkId.mock.calls.filter((_, call) => !(setSinkId.mock.contexts[call] as Element).isConnected);
  expect(outsidePage).toContainEqual(['kitchen']);
  setSinkId.mockRestore();
  localStorage.removeItem('qel_audio_output');
});

test('whoever comes back to the chat finds the note playing there, and can take it over', async () => {
  const { leave, comeBack, element } = await openChat([{ duration: 20 }]);
  await note('note-1').getByTitle('Перемотать').click();
  await leave();
  await comeBack();
  // Started in the middle of 20 seconds, the note stands somewhere from 0:10 to 0:19.
  await see(note('note-1').getByText(/0:1\d \/ 0:20/)).toBeVisible();
  await pause(note('note-1')).click();
  await see(play(bar)).toBeVisible();

  await play(note('note-1')).click();
  await see(pause(bar)).toBeVisible();
  // The sound now comes from the message's own element again, and from the place reached, not from
  // zero.
  expect(element('note-1').paused).toBe(false);
  expect(element('note-1').currentTime).toBeGreaterThan(9);
});

test('signing out ends the sound and the queue, also while the next note is on its way', async () => {
  const { leave, signOut, held } = await openChat([{ duration: 0.2 }, { duration: 9 }]);
  await play(note('note-1')).click();
  await leave();
  // playNext shows the next track before its file has been opened, so this is the earliest moment
  // to sign out on the way to it.
  await soon(() => expect(globalVoicePlayer.getState().track?.messageId).toBe('note-2'));
  signOut();
  await see(bar.getByRole('button')).not.toBeInTheDocument();
  // The lease is released once its promise settles, possibly after the state has gone silent,
  // hence the wait.
  await soon(() => expect(held()).toEqual([]));
  expect(globalVoicePlayer.getState()).toMatchObject({ track: null, playing: false });
});

test('a recorded note that nobody knows the length of tells it once it is heard', async () => {
  // Recordings made in a browser can report an infinite duration. The sample is an ordinary sound,
  // so that answer is faked.
  const length = vi.spyOn(HTMLMediaElement.prototype, 'duration', 'get').mockReturnValue(Number.POSITIVE_INFINITY);
  await openChat([{ duration: 0 }]);
  await see(note('note-1').getByText('0:00')).toBeVisible();
  await play(note('note-1')).click();
  // For a duration of 0 sampleNotes makes eight seconds of sound, and the ten seconds of patience
  // suffice to hear it out.
  await see(note('note-1').getByText('/ 0:08')).toBeVisible();
  await see(bar.getByText('/ 0:08')).toBeVisible();
  length.mockRestore();
});

test('the chat starts the next note by name, only in the list that is meant', async () => {
  const { element } = await openChat([{ duration: 20 }, { duration: 20 }]);
  // The chat's players belong to 'chat:room', so a call meant for another list must leave them
  // alone.
  announceMedia('qel:voice-autoplay', { messageId: 'note-2', playbackContext: 'history:room' });
  expect(element('note-2').paused).toBe(true);
  // Without a list the name of the message is enough.
  announceMedia('qel:voice-autoplay', { messageId: 'note-2' });
  await see(pause(note('note-2'))).toBeVisible();
});

test('at the ear a note goes on in the earpiece, and aloud again from where that came', async () => {
  // Keeps what the app listens to, so the test can play the part of the phone's sensor.
  const listeners = new Map<string, (data: object) => void>();
  const playVoiceNoteEarpiece = vi.fn(async () => ({ started: true }));
  const plugin = {
    addListener: async (event: string, listener: (data: object) => void) => {
      listeners.set(event, listener);
      return { remove: async () => undefined };
    },
    startVoiceNoteProximity: vi.fn(async () => ({ active: true })),
    stopVoiceNoteProximity: vi.fn(async () => undefined),
    playVoiceNoteEarpiece,
    stopVoiceNoteEarpiece: vi.fn(async () => ({ positionMs: 15_000 })),
  };
  // Has to be in place before the chat is rendered and its note played.
  vi.stubGlobal('__QEL_TEST_CALL_PLUGIN__', plugin);
  const { element } = await openChat([{ duration: 20 }]);
  const phone = (near: boolean, positionMs?: number) =>
    listeners.get('voiceNoteProximityChanged')?.({ near, positionMs });

  await play(note('note-1')).click();
  phone(true);
  await see(note('note-1').getByText('Ухо')).toBeVisible();
  await soon(() => expect(playVoiceNoteEarpiece).toHaveBeenCalledOnce());
  expect(playVoiceNoteEarpiece).toHaveBeenCalledWith(
    expect.objectContaining({ base64: expect.stringMatching(/^UklGR/), mimeType: 'audio/wav', playbackRate: 1 }),
  );
  // The page's element is silent while the button still offers a pause: the note counts as
  // playing, only elsewhere.
  expect(element('note-1').paused).toBe(true);
  await see(pause(note('note-1'))).toBeVisible();

  phone(false, 12_000);
  await soon(() => expect(element('note-1').paused).toBe(false));
  // The sensor's event says 12,000 ms, so the sound goes on aloud from second 12.
  expect(element('note-1').currentTime).toBeGreaterThanOrEqual(12);

  phone(true);
  await soon(() => expect(playVoiceNoteEarpiece).toHaveBeenCalledTimes(2));
  await pause(note('note-1')).click();
  // A pause at the ear takes its place from the answer of stopVoiceNoteEarpiece: 15,000 ms becomes
  // 0:15.
  await see(note('note-1').getByText('0:15 / 0:20')).toBeVisible();
  expect(element('note-1').paused).toBe(true);
  expect(plugin.stopVoiceNoteProximity).toHaveBeenCalled();
  vi.unstubAllGlobals();
});

test('a round note plays by keyboard, silences the voice note and rewinds at its end', async () => {
  await openChat([{ duration: 20 }]);
  // A video element plays a plain sound too, and 0.4 seconds bring the end about quickly.
  const url = URL.createObjectURL(sampleVoice(0.4));
  const onPlay = vi.fn();
  // It is rendered apart from the chat and without its session, so the two players share nothing
  // but the page.
  await render(
    <VideoNoteBubble
      fileUrl={url}
      duration={7}
      timeStr="09:12"
      isOwn={false}
      isRead={false}
      isListened={false}
      onPlay={onPlay}
    />,
  );
  await play(note('note-1')).click();
  const circle = page.getByRole('button', { name: 'Воспроизвести видеокружочек' });
  (circle.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  expect(onPlay).toHaveBeenCalledOnce();
  // The voice note offers to play again: the round one has paused it.
  await see(play(note('note-1'))).toBeVisible();
  await see(circle).toHaveTextContent(/^0:00$/);
  expect(document.querySelector('video')).toMatchObject({ paused: true, currentTime: 0 });
});
