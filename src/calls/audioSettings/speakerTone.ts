/*
 * Plays a chime through an audio context made for it alone, on the wanted output where the browser
 * can do that. Both oscillators run through one gain, which fades them in and out together.
 */
import { wait } from '../../core/tools/wait';

/** The newest browsers can choose where a whole context is heard. */
type RoutableContext = AudioContext & { setSinkId?(id: string): Promise<void> };

const SECOND_NOTE = 0.16;
const END = 0.48;

/** A short chime of two notes. Resolves when it is over. */
export async function playTestTone(outputId: string): Promise<void> {
  const context: RoutableContext = new AudioContext();
  try {
    if (context.state === 'suspended') await context.resume();
    // Where the method is missing or the device refuses, the chime is still played, on the default
    // output.
    if (outputId !== 'default') await context.setSinkId?.(outputId).catch(() => undefined);

    const start = context.currentTime;
    const loudness = new GainNode(context, { gain: 0.001 });
    // An exponential ramp can't reach or leave zero, hence 0.001 at both ends.
    loudness.gain.setValueAtTime(0.001, start);
    loudness.gain.exponentialRampToValueAtTime(0.32, start + 0.03);
    loudness.gain.exponentialRampToValueAtTime(0.001, start + 0.45);
    loudness.connect(context.destination);

    const notes = [
      new OscillatorNode(context, { type: 'sine', frequency: 523.25 }),
      new OscillatorNode(context, { type: 'triangle', frequency: 261.63 }),
    ];
    for (const note of notes) {
      note.frequency.setValueAtTime(note.frequency.value, start);
      // 523.25 Hz becomes about 659.3, a major third higher.
      note.frequency.setValueAtTime(note.frequency.value * 1.26, start + SECOND_NOTE);
      note.connect(loudness);
      note.start(start);
      note.stop(start + END);
    }
    await wait(END * 1000);
  } finally {
    // Wireless headphones are late.
    setTimeout(() => void context.close(), 120);
  }
}
