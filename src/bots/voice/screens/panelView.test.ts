/*
 * Checks the two texts that are derived from engine flags, the voice labels and the engine line,
 * mostly where flags are missing or disagree.
 */
import { expect, it } from 'vitest';
import { botState } from '../testing/botScene';
import { describeEngines, labelVoice } from './panelView';

// The fourth row has its engine in the label already, in capitals, and gets no second one. An
// unknown provider adds nothing.
it.each([
  [{ label: 'Анна', provider: 'edge' }, 'Анна • Edge нейросеть'],
  [{ label: 'Анна', provider: 'piper', localAvailable: true }, 'Анна • Piper (локально)'],
  [{ label: 'Анна', provider: 'piper' }, 'Анна • Piper'],
  [{ label: 'Анна (НЕЙРОСЕТЬ)', provider: 'edge' }, 'Анна (НЕЙРОСЕТЬ)'],
  [{ label: 'Анна', provider: 'other' }, 'Анна'],
])('offers the voice %j as "%s"', (voice, label) => {
  expect(botState({ voices: [{ id: 'anna', ...voice }] }).voices.map(labelVoice)).toEqual([label]);
});

// A chosen engine without its flag is passed over, but 'browser' wins even though Edge is
// available.
it.each([
  [{}, { ttsProvider: 'openai' }, 'STT: Браузер • TTS: Браузер'],
  [{ voskAvailable: true }, { ttsProvider: 'piper', edgeAvailable: true }, 'STT: Vosk • TTS: Edge Neural'],
  [
    { sttEngine: 'faster-whisper' },
    { ttsProvider: 'browser', edgeAvailable: true },
    'STT: Faster-Whisper • TTS: Браузер',
  ],
])('names the engines that work: %j, %j', (sttCapabilities, ttsCapabilities, line) => {
  expect(describeEngines(botState({ sttCapabilities, ttsCapabilities }))).toBe(line);
});
