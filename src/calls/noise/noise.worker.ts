/*
 * Cleans frames away from the page and the audio thread. Once the denoiser is loaded the page
 * hands over a port, and from then on frames come in and go back through it without passing the
 * page.
 */
import { loadDenoiser } from './denoiser';
import { createFrameCleaner, type FrameCleaner } from './frameCleaner';
import type { PageToWorker, ProcessorToWorker, WorkerToPage, WorkerToProcessor } from './messages';

let attached: MessagePort | null = null;

/** One microphone at a time: a new one takes the place of the old one. */
function attach(port: MessagePort, cleaner: FrameCleaner): void {
  attached?.close();
  attached = port;
  // The cleaner outlives the ports, so it has to forget the last microphone's sound.
  cleaner.reset();
  port.onmessage = ({ data }: MessageEvent<ProcessorToWorker>) => {
    if (data.type === 'RESET') {
      cleaner.reset();
    } else {
      const { frame } = data;
      const vad = cleaner.clean(frame);
      port.postMessage({ type: 'DENOISED', frame, vad } satisfies WorkerToProcessor, [frame.buffer]);
    }
  };
}

async function start(): Promise<void> {
  const cleaner = await loadDenoiser().then(createFrameCleaner, (reason) => {
    console.warn('[StudioMic] The noise suppression could not be loaded:', reason);
    return null;
  });
  self.onmessage = ({ data }: MessageEvent<PageToWorker>) => {
    if (cleaner) attach(data.port, cleaner);
  };
  // Sent after the handler is set: the page answers it with a port, which would otherwise find
  // nobody listening.
  self.postMessage({ type: 'READY', ok: cleaner !== null } satisfies WorkerToPage);
}

void start();
