import { createStore, type StoreApi } from 'zustand/vanilla';
import { failureText, Unreachable } from '../../core/failure';
import type { EventChannel } from '../../core/session/environment';
import type { Session } from '../../core/session/session';
import { findRoom } from '../../core/session/sessionState';
import type { Preferences } from '../../core/tools/preferences';
import type { ChosenDevices } from '../../devices/chosenDevices';
import type { NoticeTone } from '../../widgets/notices/notices';
import type { AudioPreferences } from '../audioPreferences';
import type { VoiceManagerConfig } from '../manager/config';
import { gainMicrophone, type Muting, setDeafened, setMuted } from '../manager/microphone/muting';
import { Call, type CallManager, NOT_CONNECTED } from './call';
import { passChoices, passVolumes } from './callChoices';
import type { CallPolicy } from './callPolicy';
import { outsideOfCall, type VoiceEngineState } from './callState';
import { nameRecording } from './recordingFile';
import type { ShellCall } from './shellCall';

const READING_MS = 10_000;

/** What a call needs besides the session. */
export interface CallParts {
  store: StoreApi<VoiceEngineState>;
  devices: Preferences<ChosenDevices>;
  preferences: Preferences<AudioPreferences>;
  getPolicy(): CallPolicy;
  /** The machinery of a call is large: it comes when it is needed. */
  loadManager(): Promise<(config: VoiceManagerConfig) => CallManager>;
  /** Null outside of the Android shell. */
  shell: ShellCall | null;
  /** Resolves to a description of where the file was saved. */
  saveFile(file: Blob, name: string): Promise<string>;
  showNotice(text: string, tone: NoticeTone): void;
}

/** For a call that isn't a room's, such as a party's voice channel. */
export interface CallOptions {
  policy: CallPolicy;
  /** They take the place of the stored ones, also when they change during the call. */
  choices: Pick<
    StoreApi<Partial<Pick<AudioPreferences, 'noiseSuppression' | 'peerVolumes'>>>,
    'getState' | 'subscribe'
  >;
}

/** The one call that this device can be in, whichever screen is shown. */
export class VoiceEngine {
  readonly store: StoreApi<VoiceEngineState>;
  /** From 0 to 100, many times a second: only for whoever draws it. */
  readonly micLevel = createStore(() => 0);
  readonly #session: Session;
  readonly #parts: CallParts;
  /** A recording that the person stops just before leaving is handed over twice. */
  readonly #savedFiles = new WeakSet<Blob>();
  #channel: EventChannel | null = null;
  #call: Call | null = null;
  /** Of the latest call. They outlast it, since its failure is shown after its end. */
  #options: CallOptions | undefined;
  #stopFollowingOptions: (() => void) | undefined;
  #problemCount = 0;

  constructor(session: Session, parts: CallParts) {
    this.#session = session;
    this.#parts = parts;
    this.store = parts.store;
    parts.devices.subscribe((now, before) => this.#followDevices(now, before));
    parts.preferences.subscribe((now, before) => this.#follow(this.#withOptions(now), this.#withOptions(before)));
    session.registerAbility({
      onChannel: (channel) => this.#openChannel(channel),
      onRoomGone: (roomId) => this.isInCall(roomId) && this.leave(),
      onEnd: () => {
        this.leave();
        // Choices and problems are not for whoever signs in next.
        this.store.setState(outsideOfCall);
      },
      isInCall: (roomId) => this.isInCall(roomId),
    });
  }

  /** Being about to join counts. */
  isInCall(roomId: string): boolean {
    return this.#call?.roomId === roomId;
  }

  /** The last request wins. Never fails: a failure is shown as a problem. */
  join(roomId: string, options?: CallOptions): Promise<void> {
    if (this.#call?.roomId === roomId) return this.#call.joining;
    this.leave();
    const call = new Call(roomId, this.#findRoomName(roomId) ?? '', this.#session.environment.clock);
    this.#call = call;
    this.#options = options;
    this.#stopFollowingOptions = options?.choices.subscribe((now, before) => {
      const stored = this.#parts.preferences.getState();
      this.#follow({ ...stored, ...now }, { ...stored, ...before });
    });
    this.store.setState({ roomId, connecting: true, micError: null, failedRoomId: null });
    call.joining = this.#connect(call).catch((error) => {
      if (this.#call !== call) return;
      console.warn('[Calls] Failed to join:', error);
      const text = failureText(error, this.#texts.joinFailed);
      this.#end({ micError: text, failedRoomId: roomId });
      this.#complain(text);
    });
    return call.joining;
  }

  leave(): void {
    this.#end();
  }

  toggleMute(): void {
    this.#setMuted(!this.store.getState().muted);
  }

  toggleDeafen(): void {
    const deafened = !this.store.getState().deafened;
    if (this.#call?.manager) this.#call.manager.setDeafen(deafened);
    else this.store.setState(setDeafened(this.#muting, deafened));
  }

  /** Keeps the call from hearing what is meant for others, until the returned function is called. */
  muteTemporarily(): () => void {
    const call = this.#call;
    if (!call || this.store.getState().muted) return () => undefined;
    this.#setMuted(true);
    return () => {
      // Also when the call has ended: the mute would count as a choice for the next one.
      const isAnotherCall = this.#call !== null && this.#call !== call;
      if (!isAnotherCall && !this.store.getState().isListenOnly) this.#setMuted(false);
    };
  }

  toggleCamera(): Promise<void> {
    return this.#attempt((manager) => manager.toggleCamera(), 'Не удалось включить камеру');
  }

  async switchCamera(): Promise<void> {
    await this.#call?.manager?.switchCamera();
  }

  toggleScreenShare(): Promise<void> {
    return this.#attempt((manager) => manager.toggleScreenShare(), 'Не удалось запустить демонстрацию экрана');
  }

  /** Lets the person hear their own microphone as the others do. */
  toggleLoopback(): void {
    const { loopback, isListenOnly } = this.store.getState();
    if (isListenOnly && !loopback) {
      this.#complain(this.#texts.cannotTest);
    } else if (this.#call?.manager) {
      this.#call.manager.setLoopback(!loopback);
      this.store.setState({ loopback: !loopback });
    }
  }

  /** Choosing the same one again is how people ask for another try. */
  chooseInput(inputId: string): void {
    const call = this.#call;
    const { isListenOnly, isInputSubstituted } = this.store.getState();
    const isRetry = (isListenOnly || isInputSubstituted) && call?.inputId === inputId;
    if (!call) this.clearProblem();
    this.#parts.devices.set({ inputId });
    if (isRetry && call?.manager) void this.#switchInput(call, call.manager, inputId);
  }

  async toggleRecording(): Promise<void> {
    const { recording, savingRecording } = this.store.getState();
    const call = this.#call;
    if (!call?.manager || savingRecording) return;
    if (!recording) {
      if (!call.manager.startRecording()) this.#parts.showNotice('Не удалось начать запись звонка', 'error');
      return;
    }
    this.store.setState({ savingRecording: true });
    const file = await call.manager.stopRecording();
    if (file) await this.#save(file, this.#nameOfRoom(call));
    this.store.setState({ savingRecording: false });
  }

  /** Only the lack of a microphone stays, for as long as it lasts. */
  clearProblem(): void {
    const { isListenOnly } = this.store.getState();
    this.store.setState({ micError: isListenOnly ? this.#texts.listenOnly : null, failedRoomId: null });
  }

  get #muting(): Muting {
    const { muted, deafened, isListenOnly, isMutedByDeafening } = this.store.getState();
    return { muted, deafened, isListenOnly, isMutedByDeafening };
  }

  get #policy(): CallPolicy {
    return this.#options?.policy ?? this.#parts.getPolicy();
  }

  #withOptions(stored: AudioPreferences): AudioPreferences {
    return { ...stored, ...this.#options?.choices.getState() };
  }

  get #texts() {
    return this.#policy.texts;
  }

  /** A failure comes in the same change as the end, so that subscribers can tell it from hanging up. */
  #end(failure?: Pick<VoiceEngineState, 'micError' | 'failedRoomId'>): void {
    const call = this.#call;
    if (!call) return;
    // Nobody chose to have no microphone.
    const choices = this.#muting.isListenOnly ? gainMicrophone(this.#muting) : this.#muting;
    this.#call = null;
    this.#stopFollowingOptions?.();
    call.end();
    this.#parts.shell?.end();
    // A silent next call would be taken for a broken one.
    if (this.#parts.preferences.getState().volume === 0) this.#parts.preferences.set({ volume: 100 });
    this.micLevel.setState(0, true);
    this.store.setState({ ...outsideOfCall, ...(this.#policy.keepsChoices && choices), ...failure });
  }

  async #connect(call: Call): Promise<void> {
    const { devices, preferences, loadManager, shell } = this.#parts;
    const { clock } = this.#session.environment;
    const { user } = this.#session.store.getState();
    const channel = this.#channel;
    if (!channel || !user) throw new Unreachable(NOT_CONNECTED);

    const createManager = await loadManager();
    if (this.#call !== call) return;
    const route = await shell?.start(devices.getState().outputId);
    if (this.#call !== call) return;
    if (route) devices.set({ outputId: route });

    const { inputId, outputId } = devices.getState();
    const chosen = this.#withOptions(preferences.getState());
    const { muted, deafened, isMutedByDeafening } = this.#muting;
    const manager = createManager({
      socket: channel,
      roomId: call.roomId,
      isDirect: findRoom(this.#session.store.getState(), call.roomId)?.type === 'dm',
      currentUser: user,
      muted,
      deafened,
      isMutedByDeafening,
      selectedInputId: inputId,
      selectedOutputId: shell ? 'default' : outputId,
      noiseSuppression: chosen.noiseSuppression,
      noiseSuppressionLevel: chosen.noiseSuppressionLevel,
      qualityPreset: chosen.quality,
      ...this.#reportsOf(call),
    });
    passVolumes(manager, chosen);
    call.inputId = inputId;
    await call.start(manager);

    if (this.#call !== call) return;
    this.store.setState({ joined: true, connecting: false, startedAt: clock.now() });
    if (this.store.getState().isListenOnly) this.store.setState({ micError: this.#texts.listenOnly });
  }

  /** The manager's callbacks. They are ignored once the call has ended, except for a finished recording. */
  #reportsOf(call: Call): Partial<VoiceManagerConfig> {
    const set = (change: Partial<VoiceEngineState>) => {
      if (this.#call === call) this.store.setState(change);
    };
    return {
      onJoined: () => {
        call.answer();
        set({ reconnecting: false, connectionStats: null });
      },
      onMicLevelChange: (level) => this.#call === call && this.micLevel.setState(level, true),
      onMicStreamChange: (micStream) => set({ micStream }),
      onStatsChange: (connectionStats) => set({ connectionStats }),
      onLocalStateChange: (state) => {
        const hasGainedMicrophone = this.store.getState().isListenOnly && !state.isListenOnly;
        set(hasGainedMicrophone ? { ...state, micError: null } : state);
      },
      onLocalVideoChange: set,
      onRemoteVideosChange: (remoteVideos) => set({ remoteVideos }),
      onRecordingChange: (recording, recordingStartedAt) => set({ recording, recordingStartedAt }),
      onError: (text) => {
        this.#problemCount += 1;
        if (this.#call === call) this.#showProblem(text);
      },
      onInputSubstituted: () => set({ isInputSubstituted: true }),
      onInputDeviceChanged: (inputId) => {
        if (this.#call !== call || this.store.getState().isInputSubstituted) return;
        call.inputId = inputId;
        this.#parts.devices.set({ inputId });
      },
      onRecordingFinished: (file) =>
        void this.#save(file, this.#policy.namesLastRecording ? this.#nameOfRoom(call) : undefined),
    };
  }

  #openChannel(channel: EventChannel): () => void {
    const lost = () => this.store.setState(({ joined }) => ({ reconnecting: joined }));
    const back = () => this.#call?.connectionBack();
    this.#channel = channel;
    channel.on('disconnect', lost);
    channel.on('connect', back);
    return () => {
      this.leave();
      this.#channel = null;
      channel.off('disconnect', lost);
      channel.off('connect', back);
    };
  }

  /** Choices reach a running call wherever they are made. */
  #follow(now: AudioPreferences, before: AudioPreferences): void {
    if (this.#call?.manager) passChoices(this.#call.manager, now, before);
  }

  #followDevices(now: ChosenDevices, before: ChosenDevices): void {
    const call = this.#call;
    if (!call?.manager) return;
    // The shell decides itself where a call is heard.
    if (!this.#parts.shell && now.outputId !== before.outputId) void call.manager.setOutputDevice(now.outputId);
    if (now.inputId !== call.inputId) void this.#switchInput(call, call.manager, now.inputId);
  }

  /** A microphone that doesn't open leaves the one before in use, and chosen. */
  async #switchInput(call: Call, manager: CallManager, inputId: string): Promise<void> {
    const before = call.inputId;
    call.inputId = inputId;
    this.clearProblem();
    const problemsBefore = this.#problemCount;
    const isOpen = await manager.setInputDevice(inputId);
    // Somebody may have chosen yet another one meanwhile.
    if (this.#call !== call || call.inputId !== inputId) return;
    if (isOpen) return this.store.setState({ isInputSubstituted: false });
    call.inputId = before;
    this.#parts.devices.set({ inputId: before });
    // The manager's own text says more.
    if (this.#problemCount === problemsBefore) this.#showProblem(this.#texts.inputFailed);
    this.#toastProblem(this.#texts.inputFailed);
  }

  #setMuted(muted: boolean): void {
    if (!muted && this.store.getState().isListenOnly) this.#complain(this.#texts.cannotUnmute);
    else if (this.#call?.manager) this.#call.manager.setMute(muted);
    else this.store.setState(setMuted(this.#muting, muted));
  }

  /** The manager reports its own errors; a failure without one means that the person cancelled. */
  async #attempt(work: (manager: CallManager) => Promise<unknown>, failure: string): Promise<void> {
    const call = this.#call;
    if (!call?.manager) return;
    this.clearProblem();
    const problemsBefore = this.#problemCount;
    await work(call.manager);
    if (this.#call === call && this.#problemCount > problemsBefore) this.#toastProblem(failure);
  }

  #complain(text: string): void {
    this.#showProblem(text);
    this.#toastProblem(text);
  }

  #toastProblem(text: string): void {
    if (!this.#policy.keepsProblems) this.#parts.showNotice(text, 'error');
  }

  /** What happened once is read once; what lasts stands there again afterwards. */
  #showProblem(text: string): void {
    this.store.setState({ micError: text });
    if (this.#policy.keepsProblems) return;
    this.#session.environment.clock.after(READING_MS, () => {
      if (this.store.getState().micError === text) this.clearProblem();
    });
  }

  #nameOfRoom({ roomId, roomName }: Call): string {
    return this.#findRoomName(roomId) ?? roomName;
  }

  #findRoomName(roomId: string): string | undefined {
    return findRoom(this.#session.store.getState(), roomId)?.displayName;
  }

  async #save(file: Blob, roomName?: string): Promise<void> {
    if (file.size === 0 || this.#savedFiles.has(file)) return;
    this.#savedFiles.add(file);
    const name = nameRecording(file.type, this.#session.environment.clock.now(), roomName);
    try {
      this.#parts.showNotice(this.#texts.recordingSaved(await this.#parts.saveFile(file, name), name), 'success');
    } catch (error) {
      console.warn('[Calls] Failed to save a recording:', error);
      this.#parts.showNotice('Не удалось сохранить запись звонка', 'error');
    }
  }
}
