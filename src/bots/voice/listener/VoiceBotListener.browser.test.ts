/*
 * Runs the listener against real audio contexts in a browser, with a synthetic microphone in place
 * of a device. `listen` records what the callbacks report into plain arrays, and the tests poll
 * these, because blocks of sound arrive in real time. What follows from a direct call, such as
 * `stop()` or `rebindStream()`, is checked at once, since the listener reports it before the call
 * returns.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { installFakeSpeech } from '../testing/fakeSpeech';
import { createTestPhrase, TEST_PHRASE_SECONDS } from '../testing/testPhrase';
import { VoiceBotListener, type VoiceBotListenerOptions, type VoiceBotUtterance } from './VoiceBotListener';

const soon = expect.poll;

/** Silent until it is told to speak. */
function createMicrophone() {
  const context = new AudioContext({ sampleRate: 48_000 });
  const output = context.createMediaStreamDestination();
  // A constant zero keeps the stream fed with silence, so the meter has something to report before
  // anyone speaks.
  const silence = new ConstantSourceNode(context, { offset: 0 });
  silence.connect(output);
  silence.start();
  const voice = createTestPhrase();
  const buffer = new AudioBuffer({ length: voice.length, sampleRate: 48_000 });
  buffer.copyToChannel(voice, 0);
  onTestFinished(() => context.close());
  return {
    stream: output.stream,
    // A buffer source can be started only once, so each call makes a new one. With `loop` the
    // voice never falls quiet, and a phrase can't end by itself.
    speak({ loop = false } = {}) {
      const source = new AudioBufferSourceNode(context, { buffer, loop });
      source.connect(output);
      source.start();
    },
  };
}

/**
 * Barge-ins, recording changes and errors share one array, so the tests can check their order, and
 * an unexpected error breaks an exact comparison.
 */
function listen(options: Partial<VoiceBotListenerOptions>) {
  const listener = new VoiceBotListener();
  const events: string[] = [];
  const levels: number[] = [];
  const utterances: VoiceBotUtterance[] = [];
  listener.start({
    stream: null,
    mode: 'server',
    bargeIn: true,
    isEchoGuarded: () => false,
    onUtterance: (utterance) => utterances.push(utterance),
    onBargeIn: () => events.push('barge-in'),
    onRecordingChange: (isRecording) => events.push(isRecording ? 'recording' : 'ended'),
    onMicLevelChange: (level) => levels.push(level),
    onError: (text) => events.push(text),
    ...options,
  });
  onTestFinished(() => listener.stop());
  return { listener, events, levels, utterances };
}

it('hands over a spoken phrase as a sound file, with the quiet before its first syllable', async () => {
  const microphone = createMicrophone();
  const { events, levels, utterances } = listen({ stream: microphone.stream });
  // The first level comes with the first block and the others at least 110 ms apart, so seven
  // levels mean at least 660 ms of quiet already heard.
  await soon(() => levels.length).toBeGreaterThan(6);
  expect(events).toEqual([]);
  microphone.speak();
  await soon(() => utterances).toHaveLength(1);
  expect(events).toEqual(['recording', 'ended']);

  const file = (await utterances[0]?.audioBlob?.arrayBuffer()) ?? new ArrayBuffer(0);
  // Decoding resamples to the context's 16,000 Hz whatever the file's own rate, so an index
  // divided by 16,000 is a time in seconds.
  const sound = (await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(file)).getChannelData(0);
  const isAudible = (sample: number) => Math.abs(sample) > 0.01;
  const [begin, end] = [sound.findIndex(isAudible) / 16_000, sound.findLastIndex(isAudible) / 16_000];
  // The quiet kept from before the phrase must last over 0.1 s. A file with no audible sample
  // fails here too: `findIndex` gives -1, and `begin` falls below zero.
  expect(begin).toBeGreaterThan(0.1);
  // A busy machine drops blocks or leaves gaps, but a wrong rate would triple the length.
  expect(end - begin).toBeGreaterThan(TEST_PHRASE_SECONDS / 2);
  expect(end - begin).toBeLessThan(TEST_PHRASE_SECONDS * 2);
});

it('follows a change of microphone, also by way of none, and never stops what it borrowed', async () => {
  const [first, second] = [createMicrophone(), createMicrophone()];
  const { listener, events, utterances } = listen({ stream: first.stream });
  first.speak({ loop: true });
  await soon(() => events).toEqual(['recording']);
  // The same live stream, already captured, is left alone; a new capture would have dropped the
  // phrase and added 'ended'.
  listener.rebindStream(first.stream);
  expect(events).toEqual(['recording']);

  // Losing the microphone ends the recording without an utterance, yet the listener keeps its
  // options and so can take up the second stream below.
  listener.rebindStream(null);
  expect([events, utterances, listener.startManualCapture()]).toEqual([['recording', 'ended'], [], false]);
  listener.rebindStream(second.stream);
  second.speak();
  await soon(() => utterances).toHaveLength(1);
  listener.stop();
  expect([first.stream.active, second.stream.active]).toEqual([true, true]);
});

it('lets a voice interrupt the bot, and sends nothing of it once muted', async () => {
  const close = vi.spyOn(AudioContext.prototype, 'close');
  onTestFinished(() => close.mockRestore());
  const microphone = createMicrophone();
  const { listener, events, levels, utterances } = listen({ stream: microphone.stream, isEchoGuarded: () => true });
  microphone.speak({ loop: true });
  // One detection event causes both entries: `#hear` calls `onBargeIn` before it reports the
  // recording, so the bot is interrupted first.
  await soon(() => events).toEqual(['barge-in', 'recording']);
  listener.stop();
  expect([events.at(-1), levels.at(-1), utterances]).toEqual(['ended', 0, []]);
  // The microphone's own context closes only after the test, so the one call counted here is the
  // listener's.
  expect(close).toHaveBeenCalledOnce();
});

it('push-to-talk interrupts the bot, drops silence and hands over speech at once', async () => {
  const microphone = createMicrophone();
  const { listener, events, levels, utterances } = listen({ stream: microphone.stream, isEchoGuarded: () => true });
  expect(listener.startManualCapture()).toBe(true);
  // Four levels of pure silence are recorded by now. Releasing the button still reports 'ended',
  // but `isWorthSending` turns the sound down.
  await soon(() => levels.length).toBeGreaterThan(3);
  listener.stopManualCapture();
  expect([events, utterances]).toEqual([['barge-in', 'recording', 'ended'], []]);

  // Turns barge-in off while the echo guard stays up, so the second capture adds no 'barge-in'
  // after the first three events.
  listener.updateConfig(false);
  listener.startManualCapture();
  microphone.speak({ loop: true });
  // Levels above 30 can't come from the silence before, so three of them show that speech has
  // reached the recording.
  await soon(() => levels.filter((level) => level > 30).length).toBeGreaterThan(2);
  listener.stopManualCapture();
  expect(events.slice(3)).toEqual(['recording', 'ended']);
  expect(utterances).toEqual([{ audioBlob: expect.any(Blob) }]);
});

it("with the platform's recogniser it hands over text, and the microphone only moves the meter", async () => {
  const platform = installFakeSpeech();
  onTestFinished(platform.uninstall);
  const microphone = createMicrophone();
  // In "browser" mode the listener starts without a stream; the microphone bound next feeds the
  // meter, and its voice starts no recording.
  const { listener, events, levels, utterances } = listen({ mode: 'browser' });
  listener.rebindStream(microphone.stream);
  microphone.speak({ loop: true });
  await soon(() => levels.filter((level) => level > 30).length).toBeGreaterThan(2);
  platform.say('привет');
  listener.stop();
  platform.say('это не для бота');
  expect([events, utterances]).toEqual([[], [{ clientTranscript: 'привет' }]]);
});

it('says so when the platform refuses the microphone, and tries again with the next report of it', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // Fails once only, so the second attempt reaches the real method. The fake microphone doesn't
  // use this method and can't spend the failure.
  const connect = vi.spyOn(AudioContext.prototype, 'createMediaStreamSource').mockImplementationOnce(() => {
    throw new DOMException('', 'NotSupportedError');
  });
  onTestFinished(() => [warn, connect].forEach((spy) => void spy.mockRestore()));
  const { stream } = createMicrophone();
  const { listener, events } = listen({ stream });
  expect(events).toEqual(['Не удалось подключить микрофон к боту']);
  // The same live stream isn't skipped this time, because the failed start left no capture behind.
  listener.rebindStream(stream);
  expect(listener.startManualCapture()).toBe(true);
});
