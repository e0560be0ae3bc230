import { createStudioMicPipeline } from '../src/calls/noise/studioMicPipeline';
import { createRandom, createTestVoice, PAUSE_SECONDS, PHRASE_SECONDS } from '../src/calls/noise/testing/testVoice';

const RATE = 48_000;
const ROUND_SECONDS = PHRASE_SECONDS + PAUSE_SECONDS;
const ROUNDS = 4;
/** Around the borders between words and pauses, where nobody can tell one from the other. */
const MARGIN_SECONDS = 0.08;

export interface Suppression {
  /** Decibels lost against the same pipeline without suppression. */
  pauses: number;
  words: number;
  /** Milliseconds. */
  delay: number;
}

/** Somebody speaks beside a fan, through a hissing microphone, and somebody types. */
export async function suppressNoise(): Promise<Suppression> {
  const context = new AudioContext({ sampleRate: RATE });
  const microphone = new MediaStreamAudioDestinationNode(context, { channelCount: 1 });
  const room = new AudioBufferSourceNode(context, { buffer: recordRoom() });
  room.connect(microphone);

  const pipelines = [false, true].map((noiseSuppression) =>
    createStudioMicPipeline(microphone.stream, { audioContext: context, noiseSuppression }),
  );
  while (!pipelines[1]?.isWorkletActive) await new Promise((resolve) => setTimeout(resolve, 50));
  const recording = record(context, [microphone.stream, ...pipelines.map(({ stream }) => stream)]);
  room.start();
  await new Promise((resolve) => {
    room.onended = resolve;
  });
  const [raw, plain, clean] = await recording;
  if (!raw || !plain || !clean) throw new Error('Nothing was recorded');

  // In the first round the noise suppression gets to know the room.
  const begin = raw.findIndex((sample) => sample !== 0);
  const rounds = Array.from({ length: ROUNDS - 1 }, (_, i) => begin + Math.round((i + 1) * ROUND_SECONDS * RATE));
  const starts = rounds.map((start) => ({
    plain: start + findDelay(raw, plain, start),
    clean: start + findDelay(raw, clean, start),
  }));
  const lost = (from: number, to: number) => {
    const before = starts.reduce((sum, start) => sum + energyOf(plain, start.plain, from, to), 0);
    return 10 * Math.log10(before / starts.reduce((sum, start) => sum + energyOf(clean, start.clean, from, to), 0));
  };
  return {
    words: lost(0, PHRASE_SECONDS),
    pauses: lost(PHRASE_SECONDS, ROUND_SECONDS),
    // Whatever else the machine does can only add to it.
    delay: (Math.min(...starts.map(({ clean: start }, i) => start - (rounds[i] ?? 0))) / RATE) * 1000,
  };
}

function recordRoom(): AudioBuffer {
  const random = createRandom(7);
  const sound = createTestVoice(ROUNDS * ROUND_SECONDS);
  let rumble = 0;
  let fan = 0;
  let sinceKey = 0;
  for (let i = 0; i < sound.length; i++) {
    const air = random();
    rumble += (air - rumble) * 0.03;
    fan += (rumble - fan) * 0.03;
    // Some six keys a second.
    sinceKey = random() > 1 - 12 / RATE ? 0 : sinceKey + 1;
    const key = 0.08 * random() * Math.exp(-sinceKey / 200);
    const hum = 0.006 * Math.sin((2 * Math.PI * 120 * i) / RATE);
    sound[i] = (sound[i] ?? 0) + 0.25 * fan + hum + 0.004 * air + key;
  }
  const buffer = new AudioBuffer({ length: sound.length, sampleRate: RATE });
  buffer.copyToChannel(sound, 0);
  return buffer;
}

const RECORDER = `registerProcessor('recorder', class extends AudioWorkletProcessor {
  process([channels]) {
    this.port.postMessage(channels);
    return true;
  }
})`;

/** Sample by sample, all streams at once, until the longest has come to its end. */
async function record(context: AudioContext, streams: MediaStream[]): Promise<Float32Array[]> {
  await context.audioWorklet.addModule(URL.createObjectURL(new Blob([RECORDER], { type: 'text/javascript' })));
  const merger = new ChannelMergerNode(context, { numberOfInputs: streams.length });
  for (const [channel, stream] of streams.entries())
    context.createMediaStreamSource(stream).connect(merger, 0, channel);
  const recorder = new AudioWorkletNode(context, 'recorder', { channelCount: streams.length });
  const blocks: Float32Array[][] = [];
  recorder.port.onmessage = ({ data }) => blocks.push(data);
  merger.connect(recorder).connect(context.destination);
  await new Promise((resolve) => setTimeout(resolve, (ROUNDS * ROUND_SECONDS + 1) * 1000));
  await context.close();
  return streams.map((_, channel) => Float32Array.from(blocks.flatMap((block) => [...(block[channel] ?? [])])));
}

/** Samples by which the later sound resembles the earlier one most, in the phrase that begins there. */
function findDelay(earlier: Float32Array, later: Float32Array, start: number): number {
  let best = { delay: 0, likeness: 0 };
  for (let delay = 0; delay < 0.2 * RATE; delay += 4) {
    let likeness = 0;
    for (let i = start; i < start + PHRASE_SECONDS * RATE; i += 3)
      likeness += (earlier[i] ?? 0) * (later[i + delay] ?? 0);
    if (likeness > best.likeness) best = { delay, likeness };
  }
  return best.delay;
}

function energyOf(sound: Float32Array, start: number, from: number, to: number): number {
  const at = (seconds: number) => start + Math.round(seconds * RATE);
  const part = sound.subarray(at(from + MARGIN_SECONDS), at(to - MARGIN_SECONDS));
  return part.reduce((sum, sample) => sum + sample * sample, 0);
}
