/*
 * Drives voice and round video notes in a browser page, with media elements that really play. Most
 * tests start at `openChat`, which renders notes below the player's bar, stands in for the
 * session's side (deletions, sign-out, late downloads) and tells which files are held and which
 * notes were heard. A spy on `play` finds sounding elements even when they are outside the
 * document. The player and the speed are shared by the tests, so both are reset after each one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cdp, type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Message } from '../../../../protocol/records';
import type { MessageChange, SessionAbility } from '../../../core/session/session';
import { SessionProvider } from '../../session/SessionProvider';
import { recordVoice } from '../../testing/recordVoice';
import { sampleCircle } from '../../testing/sampleCircle';
import { sampleNotes } from '../../testing/sampleNotes';
import { sampleVoice } from '../../testing/sampleVoice';
import withoutKeyFramesUrl from '../recorder/testing/note-without-key-frames.webm?url';
import { GlobalVoiceMiniPlayer } from './GlobalVoiceMiniPlayer';
import { globalVoicePlayer } from './globalVoicePlayer';
import { announceMedia } from './mediaEvents';
import { Playback } from './playback';
import { savePlaybackRate } from './playbackRate';
import { VideoNoteBubble } from './VideoNoteBubble';
import { VoiceNotePlayer, type VoiceNotePlayerProps } from './VoiceNotePlayer';
import { listVoiceNotes } from './voiceQueue';

// Sound and pictures take their time on a busy machine.
const PATIENCE = { timeout: 30_000 };
/**
 * `see` retries an expectation about an element on the page, `soon` any other check. What is
 * expected without either must hold at once.
 */
const see = (place: Locator) => expect.element(place, PATIENCE);
const soon = (check: () => void) => vi.waitFor(check, PATIENCE);

const bar = page.getByTestId('bar');
const note = (id: string) => page.getByTestId(id);

/** Every start of a sound, also of the bar's own element, which is not on the page. */
const starts = vi.spyOn(HTMLMediaElement.prototype, 'play');
/**
 * The spy's contexts are the elements `play` was called on. The set drops repeats of an element
 * that was started more than once, and the filter leaves those that aren't paused now.
 */
const sounding = () => [...new Set(starts.mock.contexts as HTMLMediaElement[])].filter(({ paused }) => !paused);

afterEach(() => {
  // Forgets the elements of this test but keeps the spy in place, so that `sounding` and the
  // counts of starts begin afresh.
  starts.mockClear();
  globalVoicePlayer.stop();
  // The speed is also written to storage, from where it would otherwise reach later tests.
  savePlaybackRate(1);
});

type ChatProps = ReturnType<typeof sampleNotes> & Pick<VoiceNotePlayerProps, 'onEnded'> & { isOpen: boolean };

/**
 * Closing the chat unmounts only the rows. The session and the bar stay mounted, so a note can
 * move from its row to the bar and back.
 */
function Chat({ messages, session, urlOf, isOpen, onEnded }: ChatProps) {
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
              onHeard={() => session.markMessageListened(message.id, 'room')}
              onEnded={onEnded}
            />
          </div>
        ))}
    </SessionProvider>
  );
}

/** `files` replaces the sound of single notes, by message id. */
async function openChat(notes: Partial<Message>[], files: Record<string, string> = {}) {
  // Leases by message id: `openFile` adds one and `release` takes one away. A file opened twice
  // and released once still counts as held.
  const held = new Map<string, number>();
  const count = (id: string, change: number) => void held.set(id, (held.get(id) ?? 0) + change);
  const abilities: SessionAbility[] = [];
  const markMessageListened = vi.fn();
  const onEnded = vi.fn();
  const downloads = new Map<string, Promise<void>>();
  const deletedOffline: string[] = [];
  let onMessageChange = (_: MessageChange) => {};
  // Reads `samples`, which is declared on the next line, so it may be called only once
  // `sampleNotes` has returned.
  const urlOf = (message: Message): string => files[message.id] ?? samples.urlOf(message);
  const samples = sampleNotes(notes, {
    // Abilities are collected so that `signOut` and `deleteRoom` can call their hooks.
    // Unregistering does nothing here, so the hooks can be called until the test is over.
    registerAbility: (ability) => {
      abilities.push(ability);
      return () => undefined;
    },
    // Only the latest listener is kept, and `deleteMessage` reaches no other.
    onMessageChange: (listener) => {
      onMessageChange = listener;
      return () => undefined;
    },
    markMessageListened,
    isMessageDeleted: async (_, messageId) => deletedOffline.includes(messageId),
    openFile: async (message) => {
      // Counted before the download is awaited, so a file that is still on its way is held too.
      count(message.id, 1);
      await downloads.get(message.id);
      return { url: urlOf(message), release: () => count(message.id, -1) };
    },
  });
  const chat = (isOpen: boolean) => <Chat {...samples} urlOf={urlOf} isOpen={isOpen} onEnded={onEnded} />;
  const screen = await render(chat(true));

  return {
    leave: () => screen.rerender(chat(false)),
    comeBack: () => screen.rerender(chat(true)),
    signOut: () => {
      for (const ability of abilities) ability.onEnd?.();
    },
    deleteMessage: (messageId: string) => onMessageChange({ kind: 'message:deleted', messageId, roomId: 'room' }),
    // Sends no deletion event. The id has to be in the list before `connected` turns true again,
    // because whoever checks on reconnecting asks `isMessageDeleted`.
    deleteWhileOffline: (messageId: string) => {
      samples.session.store.setState({ connected: false });
      deletedOffline.push(messageId);
      samples.session.store.setState({ connected: true });
    },
    deleteRoom: (roomId: string) => {
      for (const ability of abilities) ability.onRoomGone?.(roomId);
    },
    /** The bar gets this note's file only when the returned function is called. */
    delayFile: (messageId: string) => {
      // A promise runs its executor at once, so `arrive` is already the real resolver when it is
      // returned. The delay works only for files that are asked for after this call.
      let arrive = () => {};
      const download = new Promise<void>((resolve) => {
        arrive = resolve;
      });
      downloads.set(messageId, download);
      return arrive;
    },
    // Repeated marks of one note count once, in the order in which the notes were first marked.
    heard: () => [...new Set(markMessageListened.mock.calls.map(([messageId]) => messageId))],
    onEnded,
    /** Messages whose files the player holds. */
    held: () => [...held].filter(([, leases]) => leases > 0).map(([id]) => id),
    // Needs an open chat: after `leave` the row and its element are gone.
    element: (id: string) => note(id).element().querySelector('audio') as HTMLAudioElement,
  };
}

/**
 * Both take a place, since the bar and each row have buttons of the same name.
 */
const play = (place: typeof bar) => place.getByRole('button', { name: 'Воспроизвести' });
const pause = (place: typeof bar) => place.getByRole('button', { name: 'Пауза' });

/** The bar's own element, once it plays. */
const soundOutsideChat = () =>
  vi.waitUntil(() => sounding().find(({ isConnected, readyState }) => !isConnected && readyState > 2), PATIENCE);

test('a note plays from where its wave is tapped, at the common speed, and the bar commands it', async () => {
  const { element } = await openChat([{ duration: 120 }, { duration: 120, senderDisplayName: 'Тимур' }]);
  await note('note-1').getByTitle('Перемотать').click(); // in its middle
  await see(bar.getByText('Марина Ветрова')).toBeVisible();
  // A click lands in the middle of the wave, at about 60 of 120 seconds. The bound of 55 leaves
  // room for an inexact hit.
  expect(element('note-1').currentTime).toBeGreaterThan(55);
  await bar.getByRole('button', { name: 'Скорость воспроизведения 1x' }).click();
  // The second note hasn't been played yet, but its element has the new speed as well.
  expect([element('note-1').playbackRate, element('note-2').playbackRate]).toEqual([1.5, 1.5]);

  await pause(bar).click();
  await see(play(note('note-1'))).toBeVisible();
  expect(element('note-1').paused).toBe(true);

  await play(bar).click();
  await play(note('note-2')).click();
  await see(bar.getByText('Тимур')).toBeVisible();
  // Starting the second note pauses the first: one voice note sounds at a time.
  expect([element('note-1').paused, element('note-2').paused]).toEqual([true, false]);

  await bar.getByRole('button', { name: 'Закрыть плеер' }).click();
  await see(bar.getByRole('button')).not.toBeInTheDocument();
  // Closing the bar also rewinds the note, which a mere pause would not do.
  expect([element('note-2').paused, element('note-2').currentTime]).toEqual([true, 0]);
});

test('a running note outlives its chat, and the next ones follow', async () => {
  const { leave, held, heard } = await openChat([{ duration: 120 }, { duration: 0.2 }, { duration: 0.3 }]);
  await note('note-1').getByTitle('Перемотать').click(); // in its middle
  await see(pause(bar)).toBeVisible();
  await leave();
  const sound = await soundOutsideChat();
  // The element outside the chat is another one, so the position must have been carried over from
  // the row.
  expect(sound.currentTime).toBeGreaterThan(55);
  await see(pause(bar)).toBeVisible();
  expect(held()).toEqual(['note-1']);

  // Leaves 0.2 of 120 seconds, after which the two short notes play through by themselves.
  globalVoicePlayer.seek(119.8);
  await soon(() => expect(globalVoicePlayer.getState()).toMatchObject({ track: { messageId: 'note-3' } }));
  await see(play(bar)).toBeVisible();
  await see(bar.getByText('0:00 / 0:00')).toBeVisible();
  expect(heard()).toEqual(['note-1', 'note-2', 'note-3']);
  // The last note keeps its file after its end, while those of the earlier ones have been
  // released.
  expect(held()).toEqual(['note-3']);
});

test('a note that is paused when its chat is left goes on from there, on the chosen device', async () => {
  // Has to be stored before the note is opened, so that the choice is there when an element looks
  // for its device.
  localStorage.setItem('qel_audio_output', 'kitchen');
  const setSinkId = vi.spyOn(HTMLMediaElement.prototype, 'setSinkId').mockResolvedValue();
  const { leave } = await openChat([{ duration: 120 }]);
  await note('note-1').getByTitle('Перемотать').click();
  await pause(bar).click();
  await leave();
  await play(bar).click();
  await soon(() => expect(globalVoicePlayer.getState().currentTime).toBeGreaterThan(60));
  // Calls and contexts share their indexes, so each call can be matched to its element. Only
  // elements outside the document count, as the rows may set a device too.
  const outsidePage = setSinkId.mock.calls.filter((_, call) => !(setSinkId.mock.contexts[call] as Element).isConnected);
  expect(outsidePage).toContainEqual(['kitchen']);
  setSinkId.mockRestore();
  localStorage.removeItem('qel_audio_output');
});

test('whoever comes back to the chat finds the note playing there, and can take it over', async () => {
  const { leave, comeBack, element } = await openChat([{ duration: 120 }]);
  await note('note-1').getByTitle('Перемотать').click();
  await leave();
  await comeBack();
  // The note went on from about 1:00 while the chat was closed, so its seconds can't be foretold.
  await see(note('note-1').getByText(/1:\d\d \/ 2:00/)).toBeVisible();
  await pause(note('note-1')).click();
  await see(play(bar)).toBeVisible();

  await play(note('note-1')).click();
  await see(pause(bar)).toBeVisible();
  // Now the row's own element sounds, from the place that the bar had reached.
  expect(element('note-1').paused).toBe(false);
  expect(element('note-1').currentTime).toBeGreaterThan(55);
});

/** The first note plays in the bar, and two more wait in its queue. */
async function listenOutsideChat() {
  const chat = await openChat([{ duration: 60 }, { duration: 60 }, { duration: 60 }]);
  await play(note('note-1')).click();
  await chat.leave();
  // Tests that use this helper rely on the bar's element already playing when they begin.
  await soundOutsideChat();
  return chat;
}

/**
 * Stops just short of the end, at 59.9 of 60 seconds, so that the note ends by playing and what
 * follows an end really happens.
 */
const skipToEnd = () => globalVoicePlayer.seek(globalVoicePlayer.getState().duration - 0.1);
const shownNote = () => globalVoicePlayer.getState().track?.messageId;

test.each<[string, (chat: Awaited<ReturnType<typeof openChat>>) => void]>([
  ['signing out', ({ signOut }) => signOut()],
  ['losing the room', ({ deleteRoom }) => deleteRoom('room')],
])('%s ends the sound and the queue', async (_, end) => {
  const chat = await listenOutsideChat();
  // Taken before the end, which clears the player's state.
  const { track } = globalVoicePlayer.getState();
  if (!track) throw new Error('Nothing plays');
  end(chat);
  // Silence must come at once, without waiting. The files below may be released a little later.
  expect(sounding()).toEqual([]);
  await see(bar.getByRole('button')).not.toBeInTheDocument();
  await soon(() => expect(chat.held()).toEqual([]));

  // The same note again, without a new queue: nothing follows it.
  const inline = new Playback();
  // A playback without an element is enough to hand the track to the bar. No `setQueue` is called,
  // so only a queue left from before could bring another note.
  globalVoicePlayer.syncFromInlinePlayer(track, inline);
  globalVoicePlayer.handoffOnInlineUnmount(inline);
  await play(bar).click();
  await soundOutsideChat();
  skipToEnd();
  await soon(() => expect(sounding()).toEqual([]));
  await see(play(bar)).toBeVisible();
  // Had the old queue survived, note-2 would be shown by now.
  expect(shownNote()).toBe('note-1');
});

test('a note whose file arrives after signing out stays silent', async () => {
  const { delayFile, signOut, held } = await listenOutsideChat();
  // Must come before the skip, since the bar asks for the second file when the first note ends.
  const arrive = delayFile('note-2');
  skipToEnd();
  await soon(() => expect(shownNote()).toBe('note-2'));
  // The order is the point: the session ends while the file is awaited, and only then does it
  // arrive.
  signOut();
  arrive();
  // The count falls only through `release`, so this proves that the late file was given back and
  // not just left unplayed.
  await soon(() => expect(held()).toEqual([]));
  expect(sounding()).toEqual([]);
  expect(globalVoicePlayer.getState()).toMatchObject({ track: null, playing: false });
});

test('a deleted note leaves the queue, and falls silent when it is the one that plays', async () => {
  const { deleteMessage, deleteRoom, held } = await listenOutsideChat();
  // Another room's end must not touch this queue, which the single sound below confirms.
  deleteRoom('another room');
  deleteMessage('note-2');
  expect(sounding()).toHaveLength(1);
  skipToEnd();
  await soon(() => expect(shownNote()).toBe('note-3'));
  await soundOutsideChat();

  deleteMessage('note-3');
  // The deleted note is silent as soon as the event has been handled, with no waiting.
  expect(sounding()).toEqual([]);
  await see(bar.getByRole('button')).not.toBeInTheDocument();
  await soon(() => expect(held()).toEqual([]));
});

test('so does a note that was deleted while the connection was lost', async () => {
  // Same course as above, but without deletion events: the player has to find out for itself once
  // the connection is back.
  const { deleteWhileOffline, held } = await listenOutsideChat();
  deleteWhileOffline('note-2');
  skipToEnd();
  await soon(() => expect(shownNote()).toBe('note-3'));
  await soundOutsideChat();

  deleteWhileOffline('note-3');
  // Silence is waited for here, because `isMessageDeleted` answers with a promise.
  await soon(() => expect([sounding(), held()]).toEqual([[], []]));
  await see(bar.getByRole('button')).not.toBeInTheDocument();
});

/**
 * The address can be fetched, but its text can't be decoded as sound.
 */
const junk = () => URL.createObjectURL(new Blob(['no sound in here']));

test('a note that is junk says at every try that it cannot play, and is not heard', async () => {
  const { heard } = await openChat([{ duration: 3 }], { 'note-1': junk() });
  // The second round shows that a failure doesn't block the next try: each click adds exactly one
  // start.
  for (const tries of [1, 2]) {
    await play(note('note-1')).click();
    await soon(() => expect([starts.mock.calls.length, sounding()]).toEqual([tries, []]));
    await see(note('note-1').getByRole('alert')).toHaveTextContent('Не удалось воспроизвести');
  }
  expect(heard()).toEqual([]);
});

test.each([
  ['a recording', () => recordVoice([1]), 1],
  ['another kind of file', () => sampleVoice(8, 200), 2],
])('%s in which the browser finds no places opens anew, and stands where it was sent', async (_, open, openings) => {
  // Only the first look at `seekable` finds it empty. Later ones get the real ranges, so the seek
  // can succeed after the file is opened anew.
  vi.spyOn(HTMLMediaElement.prototype, 'seekable', 'get').mockReturnValueOnce({ length: 0 } as TimeRanges);
  const [element, playback, onOpening] = [new Audio(), new Playback(), vi.fn()];
  element.src = URL.createObjectURL(await open());
  // An element fires `emptied` when it drops its media to load again, so these calls count the
  // openings.
  element.onemptied = onOpening;
  const detach = playback.attach(element);
  playback.seek(0.4);
  await soon(() => expect(onOpening).toHaveBeenCalledTimes(openings));
  // A length that is NaN or infinite fails this check too, so it waits for a real one.
  await soon(() => expect(element.duration).toBeLessThan(9));
  expect(element.currentTime).toBe(0.4);
  detach?.();
});

test('a note that fails at a seek says so, and is heard only when the next try plays it from its start', async () => {
  const file = await (await fetch(withoutKeyFramesUrl)).blob();
  const { heard } = await openChat([{ duration: 3 }], { 'note-1': URL.createObjectURL(file) });
  // This click is both the first start and a seek to the middle, which this file can't satisfy.
  await note('note-1').getByTitle('Перемотать').click();
  await see(note('note-1').getByRole('alert')).toHaveTextContent('Не удалось воспроизвести');
  await see(play(note('note-1'))).toBeVisible();
  // A start that fails before anything sounds must not mark the note as listened.
  expect([sounding(), heard()]).toEqual([[], []]);

  await play(note('note-1')).click();
  await soon(() => expect(heard()).toEqual(['note-1']));
});

test('the bar says when a note of its queue cannot play, and that one is not heard', async () => {
  const { leave, heard } = await openChat([{ duration: 60 }, { duration: 3 }], { 'note-2': junk() });
  await play(note('note-1')).click();
  await leave();
  await soundOutsideChat();
  // The junk is reached through the queue, not by a click, so it is the bar that has to report the
  // failure.
  skipToEnd();
  await see(bar.getByRole('alert')).toHaveTextContent('Не удалось воспроизвести');
  await see(play(bar)).toBeVisible();
  expect(heard()).toEqual(['note-1']);
});

test('a long note is not decoded for its bars', async () => {
  const decode = vi.spyOn(AudioDecoder.prototype, 'decode');
  // Both notes share one short sound, so the lengths in their messages, 301 and 8, are what sets
  // them apart.
  const sound = URL.createObjectURL(await recordVoice([0.5]));
  const { heard } = await openChat([{ duration: 301 }, { duration: 8 }], { 'note-1': sound, 'note-2': sound });
  await play(note('note-1')).click();
  // Waiting until the note is heard gives decoding its chance to begin. Checked right after the
  // click, the next line would prove little.
  await soon(() => expect(heard()).toEqual(['note-1']));
  expect(decode).not.toHaveBeenCalled();
  await play(note('note-2')).click();
  await soon(() => expect(decode).toHaveBeenCalled());
  decode.mockRestore();
});

test('a recorded note that nobody knows the length of tells it once it is heard', async () => {
  // All media elements now report an endless length, and the message says 0, so the length shown
  // has to come from elsewhere.
  const length = vi.spyOn(HTMLMediaElement.prototype, 'duration', 'get').mockReturnValue(Number.POSITIVE_INFINITY);
  const sound = URL.createObjectURL(await recordVoice([0.5, 0.5, 0.5, 0.5, 0.5]));
  await openChat([{ duration: 0 }], { 'note-1': sound });
  await see(note('note-1').getByText('0:00')).toBeVisible();
  await play(note('note-1')).click();
  // A busy machine records a little more.
  await see(bar.getByText(/\/ 0:0[2-5]/)).toBeVisible();
  // By now it may have ended, and then shows its length alone.
  await see(note('note-1').getByText(/0:0[2-5]$/)).toBeVisible();
  length.mockRestore();
});

test('the chat starts the next note by name, only in the list that is meant', async () => {
  const { element } = await openChat([{ duration: 20 }, { duration: 20 }]);
  // A named list that isn't this one leaves the note alone. The second call names no list and is
  // meant for any.
  announceMedia('qel:voice-autoplay', { messageId: 'note-2', playbackContext: 'history:room' });
  expect(element('note-2').paused).toBe(true);
  announceMedia('qel:voice-autoplay', { messageId: 'note-2' });
  await see(pause(note('note-2'))).toBeVisible();
});

test('at the ear a note goes on in the earpiece, and aloud again from where that came', async () => {
  // By event name, so that the test can speak for the phone by calling what the code has
  // registered.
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
  vi.stubGlobal('__QEL_TEST_CALL_PLUGIN__', plugin);
  const { element, onEnded } = await openChat([{ duration: 60 }]);
  // Does nothing before the proximity listener is registered.
  const phone = (near: boolean, positionMs?: number) =>
    listeners.get('voiceNoteProximityChanged')?.({ near, positionMs });

  await play(note('note-1')).click();
  phone(true);
  await see(note('note-1').getByText('Ухо')).toBeVisible();
  await soon(() => expect(playVoiceNoteEarpiece).toHaveBeenCalledOnce());
  expect(playVoiceNoteEarpiece).toHaveBeenCalledWith(
    expect.objectContaining({ base64: expect.stringMatching(/^UklGR/), mimeType: 'audio/wav', playbackRate: 1 }),
  );
  expect(element('note-1').paused).toBe(true);
  // The row's element is paused, yet the button still offers a pause, because the note goes on at
  // the ear.
  await see(pause(note('note-1'))).toBeVisible();

  phone(false, 12_000);
  await soon(() => expect(element('note-1').paused).toBe(false));
  // The phone reports milliseconds: 12,000 become 12 seconds, where the element goes on.
  expect(element('note-1').currentTime).toBeGreaterThanOrEqual(12);

  phone(true);
  await soon(() => expect(playVoiceNoteEarpiece).toHaveBeenCalledTimes(2));
  await pause(note('note-1')).click();
  // No position comes with a pause by hand, so it is taken from the answer to
  // `stopVoiceNoteEarpiece`: 15,000 ms, shown as 0:15.
  await see(note('note-1').getByText('0:15 / 1:00')).toBeVisible();
  expect(element('note-1').paused).toBe(true);
  expect(plugin.stopVoiceNoteProximity).toHaveBeenCalled();

  await play(note('note-1')).click();
  phone(true);
  await soon(() => expect(playVoiceNoteEarpiece).toHaveBeenCalledTimes(3));
  listeners.get('voiceNoteEarpieceEnded')?.({});
  // The end comes from the earpiece while the element is paused, and is reported once with
  // `wasEarpiece` set.
  expect(onEnded).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ messageId: 'note-1', wasEarpiece: true }));
  vi.unstubAllGlobals();
});

test('a stopped player lets go of the conversation behind its note', async () => {
  const url = URL.createObjectURL(sampleVoice(1));
  // A function of its own, so that no variable of the test keeps the conversation alive. Only the
  // weak reference gets out.
  const handOver = () => {
    const conversation = { markListened: () => undefined };
    const inline = new Playback();
    const track = { id: 'note', messageId: 'note', playbackContext: 'chat:room', roomId: 'room', duration: 1 };
    const openFile = async () => ({ url, release: () => undefined });
    // The bound function holds the conversation, so a player that kept this callback would keep
    // the conversation too.
    const onMarkListened = conversation.markListened.bind(conversation);
    globalVoicePlayer.syncFromInlinePlayer(
      { ...track, roomName: 'Ладога', senderName: 'Тимур', openFile, onMarkListened },
      inline,
    );
    globalVoicePlayer.handoffOnInlineUnmount(inline);
    return new WeakRef(conversation);
  };
  const conversation = handOver();
  await soon(() => expect(globalVoicePlayer.getState().duration).toBe(1));

  globalVoicePlayer.stop();
  await soon(async () => {
    // Collection can't be relied on to happen by itself within the test, so it is asked for at
    // every try.
    await cdp().send('HeapProfiler.collectGarbage');
    expect(conversation.deref()).toBeUndefined();
  });
});

test('a round note with huge frames plays none of them', async () => {
  // Fakes the width that the element reports, so no huge film is needed. The alert must then
  // appear without a click.
  const width = vi.spyOn(HTMLVideoElement.prototype, 'videoWidth', 'get').mockReturnValue(1_000_000);
  const fileUrl = URL.createObjectURL(await sampleCircle());
  await render(<VideoNoteBubble {...{ fileUrl, duration: 7, timeStr: '09:12' }} isOwn isRead isListened={false} />);
  await see(page.getByRole('alert')).toBeVisible();
  width.mockRestore();
});

test('a round note plays by keyboard, silences the voice note and rewinds at its end', async () => {
  await openChat([{ duration: 20 }]);
  const url = URL.createObjectURL(sampleVoice(0.4));
  const onPlay = vi.fn();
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
  // Wait for the start first: the state checked below, paused at 0, would also fit a video that
  // never played.
  await soon(() => expect(onPlay).toHaveBeenCalledOnce());
  await see(play(note('note-1'))).toBeVisible();
  const video = document.querySelector('video');
  // One played range proves that it did sound. Paused at 0 then means that it ended and was
  // rewound.
  await soon(() => expect([video?.played.length, video?.paused, video?.currentTime]).toEqual([1, true, 0]));
  await see(circle).toHaveTextContent(/^0:07$/); // the message's length, not the element's
});
