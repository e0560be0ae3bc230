import { CallContext } from '../../../calls/manager/sound/callContext';
import { Resampler } from './resampler';
import { measureVoiceLevel } from './voiceLevel';

const BLOCK_SAMPLES = 2048;

export interface CapturedBlock {
  pcm: Int16Array;
  /** 0 to 100. */
  level: number;
  durationMs: number;
}

/** Reads a borrowed stream block by block, in an audio context of its own: the call's sound isn't touched. */
export class CaptureGraph {
  /** Of the blocks that it gives. */
  readonly sampleRate: number;
  readonly #context = new CallContext({});
  /** Held on to, since browsers collect a source or a processor that nothing refers to, and the blocks stop. */
  readonly #nodes: { source: AudioNode; processor: ScriptProcessorNode };

  /** Throws where the platform refuses the stream or another context. */
  constructor(stream: MediaStream, onBlock: (block: CapturedBlock) => void) {
    try {
      const context = this.#context.get();
      const source = context.createMediaStreamSource(stream);
      const analyser = new AnalyserNode(context, { fftSize: 512, smoothingTimeConstant: 0.25 });
      const processor = context.createScriptProcessor(BLOCK_SAMPLES, 1, 1);
      // A processor runs only while it leads to the output.
      const silentGain = new GainNode(context, { gain: 0 });
      source.connect(analyser).connect(processor).connect(silentGain).connect(context.destination);

      const resampler = new Resampler(context.sampleRate);
      const spectrum = new Uint8Array(analyser.frequencyBinCount);
      processor.onaudioprocess = ({ inputBuffer }) => {
        const samples = inputBuffer.getChannelData(0);
        analyser.getByteFrequencyData(spectrum);
        onBlock({
          pcm: resampler.downsampleToPcm16(samples),
          level: measureVoiceLevel(samples, spectrum, context.sampleRate),
          durationMs: inputBuffer.duration * 1000,
        });
      };
      this.sampleRate = resampler.outputRate;
      this.#nodes = { source, processor };
    } catch (error) {
      this.#closeContext();
      throw error;
    }
  }

  /** Some platforms let a context run again only after a tap. */
  wake(): void {
    this.#context.wake();
  }

  close(): void {
    this.#nodes.processor.onaudioprocess = null;
    this.#nodes.source.disconnect();
    this.#closeContext();
  }

  #closeContext(): void {
    this.#context.close().catch(() => undefined);
  }
}
