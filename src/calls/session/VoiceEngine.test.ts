import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { createMemoryStorage } from '../../core/native/testing/memoryStorage';
import type { EventChannel } from '../../core/session/environment';
import type { Session, SessionAbility } from '../../core/session/session';
import { createManualClock } from '../../core/session/testing/manualClock';
import { createChosenDevices } from '../../devices/chosenDevices';
import { createAudioPreferences } from '../audioPreferences';
import type { VoiceManagerConfig } from '../manager/config';
import type { CallManager } from './call';
import { compactCalls, wideCalls } from './callPolicy';
import { outsideOfCall, problemInRoom } from './callState';
import { type CallOptions, VoiceEngine } from './VoiceEngine';

const user = { id: 'anna', displayName: 'Анна' };
const rooms = [{ id: 'kitchen', displayName: 'Кухня: окно' }];
/**
 * Resolves with the first truthy value that `look` gives, so it can both wait for a thing and hand
 * it over. It polls in real time and does not move the scene's clock.
 */
const until = <Found>(look: () => Found) => vi.waitUntil(look, { interval: 1, timeout: 15_000 });
const listening = { muted: true, deafened: false, isListenOnly: true, isMutedByDeafening: false };
const speaking = { muted: false, deafened: false, isListenOnly: false, isMutedByDeafening: false };

/** The machinery of one call, as its session sees it. */
function createManager(config: VoiceManagerConfig) {
  // `setMute` answers at once through `onLocalStateChange`, as a mute has to come back from the
  // machinery to reach the state. The other actions only record their calls and give a fixed
  // result, which a test may replace.
  const manager = {
    config,
    start: vi.fn(async () => {}),
    setInputDevice: vi.fn(async (_id: string) => true),
    startRecording: vi.fn(() => true),
    stopRecording: vi.fn(async (): Promise<Blob | null> => null),
    toggleScreenShare: vi.fn(async () => false),
    setMute: vi.fn((muted: boolean) => config.onLocalStateChange?.({ ...speaking, muted })),
    setMasterVolume: vi.fn((_percent: number) => {}),
    setPeerVolume: vi.fn((_person: string, _percent: number) => {}),
    setOutputDevice: vi.fn(async (_id: string) => {}),
    setLoopback: vi.fn((_on: boolean) => {}),
    rejoin: vi.fn(),
    leave: vi.fn(),
  };
  return manager as typeof manager & CallManager;
}

function createScene(policy = compactCalls) {
  const clock = createManualClock();
  // Holds one handler for each event name: a second `on` with the same name would replace the
  // first.
  const handlers = new Map<string, () => void>();
  const channel = {
    on: (name: string, handler: () => void) => handlers.set(name, handler),
    off: (name: string) => handlers.delete(name),
  } as unknown as EventChannel;
  // The engine hands over its ability while it is being constructed. It is kept here so that tests
  // can call the hooks a session would call.
  let ability: SessionAbility = {};
  const store = createStore(() => ({ user, rooms }));
  const session = {
    store,
    environment: { clock },
    registerAbility: (registered: SessionAbility) => {
      ability = registered;
    },
  } as unknown as Session;
  const managers: ReturnType<typeof createManager>[] = [];
  const devices = createChosenDevices(createMemoryStorage());
  const preferences = createAudioPreferences(createMemoryStorage());
  const saveFile = vi.fn(async (_file: Blob, _name: string) => 'Загрузка начата');
  const toasts: string[] = [];
  const call = new VoiceEngine(session, {
    store: createStore(() => outsideOfCall),
    devices,
    preferences,
    getPolicy: () => policy,
    // Being async, it gives no manager in the same turn as `join`. Tests therefore wait for an
    // entry in `managers` before they touch it.
    loadManager: async () => (config) => {
      const manager = createManager(config);
      managers.push(manager);
      return manager;
    },
    shell: null,
    showNotice: (text) => void toasts.push(text),
    saveFile,
  });
  // Opens the channel, which can happen only after the engine has registered its ability. What
  // comes back closes it again, and without an open channel a join fails.
  const closeChannel = ability.onChannel?.(channel, user as never);

  return {
    call,
    clock,
    managers,
    devices,
    preferences,
    saveFile,
    toasts,
    ability,
    closeChannel,
    // Empties the session's list of rooms, so a room's name can no longer be looked up there.
    forgetRooms: () => store.setState({ rooms: [] }),
    state: call.store.getState,
    // Plays an event of the channel, such as `disconnect`. Nothing happens when no handler is
    // registered for it.
    tell: (event: string) => handlers.get(event)?.(),
    /** Gives the machinery of the call. */
    async join(roomId = 'kitchen', options?: CallOptions) {
      const joining = call.join(roomId, options);
      // Finds the first manager made for this room. The join cannot be awaited before `onJoined`
      // is called, since it waits for that answer.
      const manager = await until(() => managers.find(({ config }) => config.roomId === roomId));
      manager.config.onJoined?.();
      await joining;
      return manager;
    },
  };
}

let scene: ReturnType<typeof createScene>;
// A fresh scene for each test, with the compact policy. Tests of the wide one replace it before
// they join.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  scene = createScene();
});

describe('a call with options of its own', () => {
  it("takes their choices and policy, and leaves nothing of them to a room's call", async () => {
    const { preferences, toasts, call } = scene;
    // The opposite of the call's own choice below, so the `false` in the config can only come from
    // `choices`.
    preferences.set({ noiseSuppression: true });
    const choices = createStore(() => ({ noiseSuppression: false, peerVolumes: { boris: 50 } }));
    const party = await scene.join('wp:one', { policy: wideCalls, choices });
    choices.setState({ peerVolumes: { boris: 150 } });
    party.config.onLocalStateChange?.(listening);
    // In listen-only mode the compact policy answers this with a toast. That there is none shows
    // that the policy of the options is used, not the scene's.
    call.toggleMute();
    expect(party.config.noiseSuppression).toBe(false);
    expect(party.setPeerVolume.mock.calls).toEqual([
      ['boris', 50],
      ['boris', 150],
    ]);
    expect(toasts).toEqual([]);

    const room = await scene.join('kitchen');
    // The party is over, so a change in its store must reach neither the old manager nor the new
    // one.
    choices.setState({ peerVolumes: { boris: 0 } });
    expect(party.leave).toHaveBeenCalledOnce();
    expect(room.config.noiseSuppression).toBe(true);
    expect(room.setPeerVolume).not.toHaveBeenCalled();
  });
});

describe('joining', () => {
  it('is done when the server has answered', async () => {
    const { call, clock, managers, state } = scene;
    // Moves the clock from 0 before the join, so that `startedAt` shows it is read from the
    // session's clock.
    clock.pass(5000);
    const joining = call.join('kitchen');
    // A second request for the room being joined gives the same promise, which is why a single
    // manager is made.
    expect(call.join('kitchen')).toBe(joining);
    await until(() => managers[0]?.start.mock.results.length);
    expect(state()).toMatchObject({ roomId: 'kitchen', connecting: true, joined: false });
    managers[0]?.config.onJoined?.();
    await joining;
    expect(state()).toMatchObject({ connecting: false, joined: true, startedAt: 5000 });
    expect(managers).toHaveLength(1);
  });

  it('fails with a sentence when the server is silent, and can be tried again', async () => {
    const { call, clock, managers, state, toasts } = scene;
    const joining = call.join('kitchen');
    await until(() => managers[0]?.start.mock.results.length);
    // `start` has been called, but what follows its promise runs in later microtasks. These two
    // turns let the join go on before the clock jumps.
    await Promise.resolve();
    await Promise.resolve();
    clock.pass(10_000);
    // A failed join resolves instead of rejecting; the failure is told by the state and a toast.
    await joining;
    expect(state()).toMatchObject({ roomId: null, connecting: false, micError: 'Нет подключения к серверу' });
    expect(toasts).toEqual(['Нет подключения к серверу']);
    expect(managers[0]?.leave).toHaveBeenCalled();
    // `scene.join` takes the first manager of the room. Without this it would find the failed one
    // and give the answer to that, leaving the new join waiting.
    managers.length = 0;
    await scene.join();
    expect(state()).toMatchObject({ joined: true, micError: null });
  });

  it('that began while the channel was away is sent when it returns', async () => {
    const { call, managers } = scene;
    scene.tell('disconnect');
    void call.join('kitchen');
    // Waits until `start` has finished while the channel is still away, so the return of the
    // channel falls in the middle of the join.
    await until(() => managers[0]?.start.mock.settledResults[0]?.type === 'fulfilled');
    scene.tell('connect');
    expect(managers[0]?.rejoin).toHaveBeenCalledOnce();
  });

  it('fails at once without a connection', async () => {
    scene.closeChannel?.();
    // No manager has to be answered and no time has to pass: the join ends by itself.
    await scene.call.join('kitchen');
    expect(scene.toasts).toEqual(['Нет подключения к серверу']);
  });

  it('the last request wins, and what the abandoned one still tells is ignored', async () => {
    const { call, managers, state } = scene;
    const abandoned = call.join('kitchen');
    // The first call must have its manager before the second request, otherwise there would be
    // nothing to leave.
    await until(() => managers[0]);
    await scene.join('hall');
    await abandoned;
    const [first] = managers;
    expect(first?.leave).toHaveBeenCalled();
    // If these late reports got through, `muted` would be true and `micError` would hold the old
    // sentence, though the call in the hall is fine.
    first?.config.onLocalStateChange?.(listening);
    first?.config.onError?.('Старая беда');
    expect(state()).toMatchObject({ roomId: 'hall', joined: true, muted: false, micError: null });
  });

  it('hanging up while it connects and joining again makes a new call', async () => {
    const { call, managers, state } = scene;
    void call.join('kitchen');
    // Comes in the same turn as the join, before the manager could be loaded, so the abandoned
    // call never makes one.
    call.leave();
    expect(state().roomId).toBeNull();
    await scene.join();
    expect(managers).toHaveLength(1); // the first one was never needed
    expect(state().joined).toBe(true);
  });
});

describe('a running call', () => {
  it('joins again after the connection was away, and is reconnecting until the server answers', async () => {
    // A connection lost and regained before the call must leave no trace: the new call neither
    // rejoins nor counts as reconnecting.
    scene.tell('disconnect');
    scene.tell('connect');
    const manager = await scene.join();
    expect(manager.rejoin).not.toHaveBeenCalled();
    expect(scene.state().reconnecting).toBe(false);
    scene.tell('disconnect');
    scene.tell('connect');
    expect(manager.rejoin).toHaveBeenCalledOnce();
    expect(scene.state()).toMatchObject({ joined: true, reconnecting: true });
    manager.config.onJoined?.();
    expect(scene.state().reconnecting).toBe(false);
  });

  // Each row is the volume at the end of one call and the volume the next one starts with. Silence
  // is not carried over: 0 becomes 100, while 40 stays 40.
  it.each([
    [0, 100],
    [40, 40],
  ])('that ends at a volume of %d leaves %d for the next one', async (volume, next) => {
    await scene.join();
    scene.preferences.set({ volume });
    const manager = await scene.join('hall');
    expect(manager.setMasterVolume.mock.calls).toEqual([[next]]);
  });

  it('without the chosen microphone keeps it chosen, and takes it once it is chosen again', async () => {
    const { call, devices, preferences, state } = scene;
    devices.set({ inputId: 'headset' });
    const manager = await scene.join();
    manager.config.onInputSubstituted?.();
    // The machinery reports what it really uses, but that must not overwrite the choice: `inputId`
    // stays `headset`.
    manager.config.onInputDeviceChanged?.('default'); // the substitute was unplugged too
    preferences.set({ volume: 80 });
    devices.set({ outputId: 'kitchen' });
    expect([devices.getState().inputId, state().isInputSubstituted]).toEqual(['headset', true]);
    // Changes to the volume or the output must not make the engine ask for the input again.
    expect(manager.setInputDevice).not.toHaveBeenCalled();

    // The id equals the stored one, so the store has no change to tell of. The engine has to
    // switch because of the call itself.
    call.chooseInput('headset');
    expect(manager.setInputDevice).toHaveBeenCalledExactlyOnceWith('headset');
    await until(() => !state().isInputSubstituted);
  });

  it('lets the microphone test be switched off, but not on, once the microphone is lost', async () => {
    const { call, state, toasts } = scene;
    const manager = await scene.join();
    call.toggleLoopback();
    manager.config.onLocalStateChange?.(listening);
    // The microphone is gone by now. Switching the test off still works, and the next press, which
    // would switch it on, is refused with a toast and never reaches the manager.
    call.toggleLoopback();
    expect([state().loopback, toasts]).toEqual([false, []]);
    call.toggleLoopback();
    expect(manager.setLoopback.mock.calls).toEqual([[true], [false]]);
    expect(toasts).toEqual(['Микрофон не подключён — выберите рабочий микрофон для теста']);
  });

  it.each<[string, (scene: ReturnType<typeof createScene>) => void]>([
    ['its room is gone', ({ ability }) => ability.onRoomGone?.('kitchen')],
    ['the person signs out', ({ ability }) => ability.onEnd?.()],
    ['another channel is opened', ({ closeChannel }) => closeChannel?.()],
  ])('ends when %s', async (_, happen) => {
    const manager = await scene.join();
    // The end of another room must leave this call alone.
    scene.ability.onRoomGone?.('hall');
    expect(scene.ability.isInCall?.('kitchen')).toBe(true);
    happen(scene);
    expect(manager.leave).toHaveBeenCalledOnce();
    expect(scene.state()).toMatchObject({ roomId: null, joined: false });
  });

  it('follows the choices for sound wherever they are made', async () => {
    const { devices, preferences } = scene;
    devices.set({ inputId: 'headset' });
    preferences.set({ volume: 80, peerVolumes: { 'b-1': 40 } });
    const manager = await scene.join();
    expect(manager.config.selectedInputId).toBe('headset');
    // The volumes of people are applied on joining, without waiting for a change.
    expect(manager.setPeerVolume.mock.calls).toEqual([['b-1', 40]]);

    preferences.set({ volume: 120, peerVolumes: { 'b-1': 40, 'c-1': 0 } });
    devices.set({ outputId: 'kitchen' });
    devices.set({ inputId: 'table' });
    // The first value is set by the join, the second by the change. The first input goes in with
    // the config, so `setInputDevice` is called only for `table`.
    expect(manager.setMasterVolume.mock.calls).toEqual([[80], [120]]);
    expect(manager.setPeerVolume.mock.lastCall).toEqual(['c-1', 0]);
    expect(manager.setOutputDevice).toHaveBeenCalledExactlyOnceWith('kitchen');
    expect(manager.setInputDevice).toHaveBeenCalledExactlyOnceWith('table');
  });

  it('keeps the microphone whose successor fails', async () => {
    const { devices, toasts } = scene;
    const manager = await scene.join();
    manager.setInputDevice.mockResolvedValue(false);
    devices.set({ inputId: 'broken' });
    await until(() => toasts.length);
    expect(toasts).toEqual(['Не удалось переключить микрофон']);
    expect(devices.getState().inputId).toBe('default');
    // Going back to `default` changes the store again, and that change must not be taken for a new
    // choice and start a second switch.
    expect(manager.setInputDevice).toHaveBeenCalledOnce();
  });

  it('without a microphone one listens, reads so, and may try it again', async () => {
    const { call, state, toasts } = scene;
    const manager = await scene.join();
    manager.config.onLocalStateChange?.(listening);
    call.toggleMute();
    const refusal = 'Нет доступа к микрофону — вы в режиме прослушивания';
    expect(state()).toMatchObject({ muted: true, micError: refusal });
    expect(toasts).toEqual([refusal]);
    expect(manager.setMute).not.toHaveBeenCalled();

    // Choosing the microphone that is already chosen tries it again. The report of a working one
    // then clears the refusal.
    call.chooseInput('default');
    expect(manager.setInputDevice).toHaveBeenCalledExactlyOnceWith('default');
    manager.config.onLocalStateChange?.(speaking);
    expect(state().micError).toBeNull();
  });

  it('what happened once is said for a while, what lasts stays', async () => {
    const { clock, state } = scene;
    const { config } = await scene.join();
    config.onError?.('Другой микрофон');
    expect(state().micError).toBe('Другой микрофон');
    // A single event is shown for ten seconds of the session's clock. In listen-only mode the
    // lasting sentence takes its place afterwards instead of null.
    clock.pass(10_000);
    expect(state().micError).toBeNull();

    config.onLocalStateChange?.(listening);
    config.onError?.('Микрофон отключён');
    clock.pass(10_000);
    expect(state().micError).toBe('Микрофон недоступен — вы в режиме прослушивания.');
  });

  it('a cancelled picker says nothing, also after a share that failed', async () => {
    const { call, toasts, state } = scene;
    const manager = await scene.join();
    // Only the first attempt reports an error. The second returns the same `false` without one,
    // and that is how a cancelled picker is told from a failure.
    manager.toggleScreenShare.mockImplementationOnce(async () => {
      manager.config.onError?.('Захват экрана недоступен');
      return false;
    });
    await call.toggleScreenShare();
    expect(toasts).toEqual(['Не удалось запустить демонстрацию экрана']);
    await call.toggleScreenShare();
    expect(toasts).toHaveLength(1);
    expect(state().micError).toBeNull();
  });
});

describe('in the wide layout', () => {
  beforeEach(() => {
    scene = createScene(wideCalls);
  });

  it('a failed join stays in its own room, without a toast, until the next try', async () => {
    const { call, clock, state, toasts } = scene;
    scene.closeChannel?.();
    await call.join('kitchen');
    // Far longer than the ten seconds a passing problem is shown, so the failed join is seen to
    // stay.
    clock.pass(60_000);
    expect(problemInRoom(state(), 'kitchen')).toBe('Нет подключения к серверу');
    expect([problemInRoom(state(), 'hall'), toasts]).toEqual([null, []]);
    // Not awaited: the old problem has to be gone as soon as the next try begins.
    void call.join('kitchen');
    expect(problemInRoom(state(), 'kitchen')).toBeNull();
  });

  // What the machinery reports is shown as it is; the general sentence appears only when it
  // reports nothing.
  it.each([
    ['Нет доступа к выбранному микрофону.', 'Нет доступа к выбранному микрофону.'],
    [null, 'Не удалось переключить микрофон. Проверьте подключение и права доступа.'],
  ])('a microphone that fails with %s is explained in the error line', async (reported, shown) => {
    const { call, devices, state, toasts } = scene;
    const manager = await scene.join();
    manager.setInputDevice.mockImplementation(async () => {
      if (reported) manager.config.onError?.(reported);
      return false;
    });
    call.chooseInput('broken');
    await until(() => devices.getState().inputId === 'default');
    expect([problemInRoom(state(), 'kitchen'), toasts]).toEqual([shown, []]);
  });

  it('deafening before the join mutes too', async () => {
    // No call is running yet, so the choice has to be kept in the state and put into the config of
    // the next manager.
    scene.call.toggleDeafen();
    const { config } = await scene.join();
    expect(config).toMatchObject({ muted: true, deafened: true, isMutedByDeafening: true });
  });

  // The last column is what the next call gets as `isMutedByDeafening`. A mute forced by a missing
  // microphone counts as true, so it is not carried over as the person's own choice.
  it.each([
    ['made by deafening', { isMutedByDeafening: true }, true],
    ['chosen before deafening', {}, false],
    ['forced by a missing microphone', { isListenOnly: true }, true],
  ])('the next call knows whether a mute was %s', async (_, cause, isMutedByDeafening) => {
    const first = await scene.join();
    first.config.onLocalStateChange?.({ ...speaking, muted: true, deafened: true, ...cause });
    const { config } = await scene.join('hall');
    expect(config).toMatchObject({ muted: true, deafened: true, isMutedByDeafening });
  });

  it('signing out forgets the choices', async () => {
    await scene.join();
    scene.call.toggleMute();
    scene.ability.onEnd?.();
    // Compares the whole state, so a mute left over from the call would fail here.
    expect(scene.state()).toEqual(outsideOfCall);
  });
});

describe('while something else is recorded', () => {
  it('the call hears nothing, and afterwards everything is as before', async () => {
    const { call, state } = scene;
    await scene.join();
    const speakAgain = call.muteTemporarily();
    expect(state().muted).toBe(true);
    // Mutes a second time and undoes it at once. The call was muted already, so this undo changes
    // nothing, and only the first one gives the voice back.
    call.muteTemporarily()();
    expect(state().muted).toBe(true);
    speakAgain();
    expect(state().muted).toBe(false);
  });

  it('a call that ends meanwhile does not leave the next one muted', async () => {
    // The wide policy carries a mute on to the next call, so a temporary one could stay behind
    // after hanging up.
    scene = createScene(wideCalls);
    await scene.join();
    const speakAgain = scene.call.muteTemporarily();
    scene.call.leave();
    speakAgain();
    expect(scene.state().muted).toBe(false);
  });

  it('another call that began meanwhile keeps its own choice', async () => {
    await scene.join();
    const speakAgain = scene.call.muteTemporarily();
    await scene.join('hall');
    scene.call.toggleMute();
    // Belongs to the call in the kitchen. It must not lift the mute the person chose in the hall.
    speakAgain();
    expect(scene.state().muted).toBe(true);
  });
});

describe('a recording', () => {
  // The type has a codec parameter, yet the saved name ends in plain `.ogg`.
  const file = new Blob(['sound'], { type: 'audio/ogg;codecs=opus' });

  it('is saved once, under the name of its room', async () => {
    const { call, saveFile, state, toasts } = scene;
    const manager = await scene.join();
    await call.toggleRecording();
    // The machinery confirms that it records. Only then does the next toggle stop and save; the
    // one after it comes while saving and is ignored.
    manager.config.onRecordingChange?.(true, 1);
    manager.stopRecording.mockResolvedValue(file);
    const saving = call.toggleRecording();
    expect(state().savingRecording).toBe(true);
    await call.toggleRecording();
    await saving;
    call.leave();
    manager.config.onRecordingFinished?.(file); // the same one, as the machinery ends
    // The room is called "Кухня: окно", and the colon and the space together become one
    // underscore.
    expect(saveFile.mock.calls).toEqual([[file, 'qel-call-Кухня_окно-0.ogg']]);
    expect(toasts).toEqual(['Загрузка начата']);
  });

  // When the call's end cuts the recording short, the compact policy leaves the room out of the
  // name and the wide one keeps it.
  it.each([
    [compactCalls, 'qel-call-0.ogg'],
    [wideCalls, 'qel-call-Кухня_окно-0.ogg'],
  ])('that the end of the call cuts short is saved too', async (policy, name) => {
    scene = createScene(policy);
    const manager = await scene.join();
    scene.saveFile.mockRejectedValue(new Error('full'));
    scene.call.leave();
    // The file arrives only after `leave`, when the call's state is already gone. It is saved
    // nevertheless, and a failure to save ends in a toast.
    manager.config.onRecordingFinished?.(file);
    expect(scene.saveFile).toHaveBeenCalledExactlyOnceWith(file, name);
    await until(() => scene.toasts.length);
    expect(scene.toasts).toEqual(['Не удалось сохранить запись звонка']);
  });

  it('keeps the name of its room when the person signs out or the room goes', async () => {
    scene = createScene(wideCalls);
    const manager = await scene.join();
    // The room leaves the list before the call ends, so the name in the file has to be one the
    // engine took earlier.
    scene.forgetRooms();
    scene.ability.onEnd?.();
    manager.config.onRecordingFinished?.(file);
    expect(scene.saveFile).toHaveBeenCalledExactlyOnceWith(file, 'qel-call-Кухня_окно-0.ogg');
  });
});
