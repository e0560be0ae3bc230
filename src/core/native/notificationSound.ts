const LASTS_MS = 450;
let isHeard = false;
let endsAt = 0;

/**
 * A short rising chirp. True when it can be heard: before the first touch browsers keep pages silent.
 * Messages that come together share one: each would cost tens of milliseconds.
 */
export function playNotificationSound(): boolean {
  if (performance.now() < endsAt) return isHeard;
  endsAt = performance.now() + LASTS_MS;
  isHeard = play();
  return isHeard;
}

function play(): boolean {
  try {
    const audio = new AudioContext();
    const now = audio.currentTime;

    const volume = audio.createGain();
    volume.gain.setValueAtTime(0.001, now);
    volume.gain.linearRampToValueAtTime(0.18, now + 0.03);
    volume.gain.exponentialRampToValueAtTime(0.0001, now + 0.35);
    volume.connect(audio.destination);

    const tone = audio.createOscillator();
    tone.frequency.setValueAtTime(587.33, now);
    tone.frequency.exponentialRampToValueAtTime(880, now + 0.08);
    tone.connect(volume);
    tone.start(now);
    tone.stop(now + 0.36);

    const isRunning = audio.state === 'running';
    if (!isRunning) audio.resume().catch(() => {});
    setTimeout(() => void audio.close().catch(() => {}), LASTS_MS);
    return isRunning;
  } catch {
    return false;
  }
}
