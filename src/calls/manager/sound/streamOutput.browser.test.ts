/*
 * Plays real streams through a StreamOutput in a real browser: one test measures the level of a
 * tone at several volumes, the other replaces `play` to act out a refusal. The audio elements are
 * looked up in the whole page, so each output has to be closed before the next test.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { StreamOutput } from './streamOutput';

it.each([
  { browser: 'iPhones, which ignore the volume of an element', ignoresVolume: true },
  { browser: 'other browsers', ignoresVolume: false },
])('people can be made quieter in $browser', async ({ ignoresVolume }) => {
  // Only the presence of the property is looked at, so false does as well as true.
  if (ignoresVolume) Object.defineProperty(navigator, 'standalone', { value: false, configurable: true });
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'standalone'));
  const context = new AudioContext();
  onTestFinished(() => context.close());
  const voice = context.createMediaStreamDestination();
  const tone = new OscillatorNode(context);
  tone.connect(voice);
  tone.start();

  const output = new StreamOutput(voice.stream, () => context);
  onTestFinished(() => output.close());
  const meter = new AnalyserNode(context);
  const samples = new Float32Array(meter.fftSize);
  // The amplifier's keeper is muted, so the unmuted element is the one heard. Its stream is
  // measured before the element's own volume, which is therefore multiplied in. Where that volume
  // is ignored, a setting of 0.25 is already in the samples.
  const heard = async () => {
    const element = [...document.querySelectorAll('audio')].find(({ muted }) => !muted);
    if (!element) return 0;
    const source = context.createMediaStreamSource(element.srcObject as MediaStream);
    source.connect(meter);
    await new Promise((resolve) => setTimeout(resolve, 100));
    meter.getFloatTimeDomainData(samples);
    source.disconnect();
    return Math.max(...samples) * (ignoresVolume ? 1 : element.volume);
  };
  for (const volume of [1, 0.25, 0, 1]) {
    output.setLoudness({ isMuted: false, volume, gain: 1 });
    await expect.poll(heard).toBeCloseTo(volume, 1);
  }
  // When muted, the factor is just the gain of 1, so the amplifier goes and takes its keeper
  // along: one element is left.
  output.setLoudness({ isMuted: true, volume: 0, gain: 1 });
  expect([...document.querySelectorAll('audio')].map(({ muted }) => muted)).toEqual([true]);
});

it('sound that was refused starts with a click, also after a touch', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play');
  play.mockRejectedValue(new DOMException('', 'NotAllowedError'));
  const output = new StreamOutput(new MediaStream(), () => new AudioContext());
  onTestFinished(() => output.close());
  output.setLoudness({ isMuted: false, volume: 1, gain: 1 });
  await expect.poll(() => warn).toHaveBeenCalledOnce();
  window.dispatchEvent(new Event('touchstart'));
  // Forgets the earlier calls, so that the one counted is the click's. Had the touch ended the
  // wait, the click would play nothing.
  play.mockReset().mockResolvedValue();
  document.body.click();
  expect(play).toHaveBeenCalledOnce();
  vi.restoreAllMocks();
});
