/*
 * Builds the audio node that suppresses noise, in one of two ways behind the same interface: a
 * worklet that works with the noise worker, or a script processor in the page. They are tried in
 * this order, and the first that starts is handed out. The caller owns the stage and has to
 * release it, which also makes a worker free for the next microphone.
 */
import { type CreateDenoiser, loadDenoiser } from './denoiser';
import { createFrameCleaner } from './frameCleaner';
import type { PageToProcessor, PageToWorker, ProcessorToPage } from './messages';
import processorUrl from './noiseProcessor.worklet?worker&url';
import { returnNoiseWorker, takeNoiseWorker } from './noiseWorker';
import { createVoiceFlow, type VoiceFlowOptions, type VoiceSettings } from './voiceFlow';

/** The place in the graph where noise goes. */
export interface NoiseStage {
  readonly node: AudioNode;
  readonly isOnAudioThread: boolean;
  /** Off until it is told otherwise. */
  change(settings: VoiceSettings): void;
  /** Another microphone follows. */
  reset(): void;
  release(): void;
}

type OnVoice = VoiceFlowOptions['onVoice'];

/** Null when nothing here can clean sound, or when it is no longer wanted. */
export async function startNoiseStage(
  context: AudioContext,
  wanted: AbortSignal,
  onVoice?: OnVoice,
): Promise<NoiseStage | null> {
  for (const start of [startOnAudioThread, startInPage]) {
    try {
      const stage = await start(context, onVoice);
      // A stage that is ready is returned even if it stopped being wanted meanwhile, so the caller
      // has to look at the signal and release it.
      if (stage) return stage;
    } catch (reason) {
      if (!wanted.aborted) console.warn('[StudioMic] One way to suppress noise failed:', reason);
    }
    // Keeps the fallback from being loaded for nobody.
    if (wanted.aborted) return null;
  }
  return null;
}

async function startOnAudioThread(context: AudioContext, onVoice: OnVoice): Promise<NoiseStage | null> {
  await context.audioWorklet.addModule(processorUrl);
  const node = new AudioWorkletNode(context, 'qel-rnnoise-processor', { outputChannelCount: [1] });
  const post = (message: PageToProcessor, transfer: Transferable[] = []) => node.port.postMessage(message, transfer);
  node.port.onmessage = ({ data }: MessageEvent<ProcessorToPage>) => onVoice?.(data.vad, data.inSpeech);
  if (onVoice) post({ type: 'REPORT_VAD' });

  // The loader is the one that the fallback uses: what it loads while the worker is silent serves
  // startInPage right after.
  const worker = await takeNoiseWorker(loadDenoiserOfPage);
  if (!worker) {
    // The node exists already, and its processor would go on running without this.
    post({ type: 'DESTROY' });
    return null;
  }
  const { port1, port2 } = new MessageChannel();
  // The worker and the audio thread each get one end of the channel, so frames don't wait for a
  // busy page.
  worker.postMessage({ type: 'ATTACH_PORT', port: port1 } satisfies PageToWorker, [port1]);
  post({ type: 'ATTACH_WORKER_PORT', port: port2 }, [port2]);

  return {
    node,
    isOnAudioThread: true,
    change: (settings) => post({ type: 'SETTINGS', settings }),
    reset: () => post({ type: 'RESET_MIC' }),
    release: () => {
      post({ type: 'DESTROY' });
      node.port.onmessage = null;
      node.disconnect();
      returnNoiseWorker(worker);
    },
  };
}

let denoiserOfPage: Promise<CreateDenoiser> | null = null;

function loadDenoiserOfPage(): Promise<CreateDenoiser> {
  // Keeps the promise, not its result, so that calls during the loading share it.
  denoiserOfPage ??= loadDenoiser();
  return denoiserOfPage;
}

/** For old platforms: the page's own work makes such sound stutter. */
async function startInPage(context: AudioContext, onVoice: OnVoice): Promise<NoiseStage> {
  const cleaner = createFrameCleaner(await loadDenoiserOfPage());
  // The argument is worked out before the call, so the frame is already clean when the flow
  // receives it, all within one step and without a worker.
  const flow = createVoiceFlow({ clean: (frame) => flow.receive(frame, cleaner.clean(frame)), onVoice });
  // At 48 kHz 1024 samples last about 21 ms, and the page has to be done with each block in that
  // time.
  const node = context.createScriptProcessor(1024, 1, 1);
  node.onaudioprocess = ({ inputBuffer, outputBuffer }) =>
    flow.process(inputBuffer.getChannelData(0), outputBuffer.getChannelData(0));

  return {
    node,
    isOnAudioThread: false,
    change: flow.change,
    reset: () => {
      // Both remember the old microphone: the flow its sound on the way, the cleaner what its
      // denoiser has heard.
      flow.reset();
      cleaner.reset();
    },
    release: () => {
      node.onaudioprocess = null;
      node.disconnect();
      cleaner.destroy();
    },
  };
}
