import { useEffect, useState } from 'react';
import { BoundedCache } from '../../../core/tools/boundedCache';
import { getDeterministicBars, measureBars } from './waveform';

interface Waveform {
  bars: number[];
  /** In seconds; 0 while the sound isn't decoded. */
  duration: number;
}

/** Enough for the outline of a voice, at a sixth of the memory. */
const SAMPLE_RATE = 8000;

/** By address. Who asks while a note is being measured gets the same answer. */
const measured = new BoundedCache<string, Promise<Waveform | null>>({ maxEntries: 200, isFirstInFirstOut: true });

/** The note's own bars once somebody listens to it, until then bars that belong to `seed`. */
export function useWaveform(url: string, seed: string, isWanted: boolean): Waveform {
  const [own, setOwn] = useState<{ url: string; waveform: Waveform } | null>(null);

  useEffect(() => {
    if (!isWanted && !measured.has(url)) return;
    let isOpen = true;
    void extractWaveformFromBlobUrl(url).then((waveform) => {
      if (isOpen && waveform) setOwn({ url, waveform });
    });
    return () => {
      isOpen = false;
    };
  }, [url, isWanted]);

  return own?.url === url ? own.waveform : { bars: getDeterministicBars(seed), duration: 0 };
}

function extractWaveformFromBlobUrl(url: string): Promise<Waveform | null> {
  if (!url.startsWith('blob:')) return Promise.resolve(null);
  const known = measured.get(url);
  if (known) return known;

  const measuring = measure(url).catch(() => {
    measured.delete(url);
    return null;
  });
  measured.set(url, measuring);
  return measuring;
}

async function measure(url: string): Promise<Waveform> {
  const response = await fetch(url);
  const sound = await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(await response.arrayBuffer());
  return { bars: measureBars(sound.getChannelData(0)), duration: sound.duration };
}
