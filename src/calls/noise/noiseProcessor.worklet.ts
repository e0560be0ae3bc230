/*
 * Stands on the audio thread between the platform, which brings blocks of sound, the page, which
 * sends settings and orders, and the noise worker, which cleans frames. The voice flow takes in
 * the blocks and gives out frames; clean ones come back later as messages, so no block waits for
 * its own cleaning.
 */
import type { PageToProcessor, ProcessorToPage, ProcessorToWorker, WorkerToProcessor } from './messages';
import { createVoiceFlow } from './voiceFlow';

/** What there is on the audio thread. */
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void;

/** Lets the microphone's sound flow on the audio thread, and has it cleaned in the noise worker. */
class QelRnnoiseProcessor extends AudioWorkletProcessor {
  #worker: MessagePort | null = null;
  #isAlive = true;
  #reportsVad = false;

  readonly #flow = createVoiceFlow({
    // The buffer is transferred, not copied, so the flow can't use this frame afterwards. Until a
    // port is attached the frame goes nowhere.
    clean: (frame) => this.#worker?.postMessage({ type: 'FRAME', frame } satisfies ProcessorToWorker, [frame.buffer]),
    onVoice: (vad, inSpeech) => {
      if (this.#reportsVad) this.port.postMessage({ type: 'VAD', vad, inSpeech } satisfies ProcessorToPage);
    },
  });

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<PageToProcessor>) => this.#handle(data);
  }

  #handle(message: PageToProcessor): void {
    switch (message.type) {
      case 'ATTACH_WORKER_PORT':
        this.#worker = message.port;
        this.#worker.onmessage = ({ data }: MessageEvent<WorkerToProcessor>) =>
          this.#flow.receive(data.frame, data.vad);
        break;
      case 'REPORT_VAD':
        this.#reportsVad = true;
        break;
      case 'SETTINGS':
        this.#flow.change(message.settings);
        break;
      case 'RESET_MIC':
        this.#flow.reset();
        // A port keeps the order of its messages: frames sent after this one meet a denoiser that
        // has forgotten the old microphone.
        this.#worker?.postMessage({ type: 'RESET' } satisfies ProcessorToWorker);
        break;
      case 'DESTROY':
        this.#isAlive = false;
    }
  }

  /** The platform calls it for each block, until the answer is no. */
  process([input]: Float32Array[][], [output]: Float32Array[][]): boolean {
    // With nothing connected the input has no channel, and the flow gets undefined for it.
    if (output?.[0]) this.#flow.process(input?.[0], output[0]);
    return this.#isAlive;
  }
}

registerProcessor('qel-rnnoise-processor', QelRnnoiseProcessor);
