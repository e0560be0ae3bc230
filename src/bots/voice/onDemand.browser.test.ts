import { afterEach, expect, it, vi } from 'vitest';
import { callStore } from '../../calls/session/callState';
import { watchForVoiceBot } from './onDemand';
import { chooseVoice } from './speech/synthesiser';

afterEach(() => void vi.unstubAllGlobals());

it('has the voices by the time that a bot greets: browsers look for them when they are first asked', async () => {
  const voices: { name: string; lang: string }[] = [];
  // Replaces the first two entries, so asking again doesn't add the voices twice.
  const find = () => voices.splice(0, 2, { name: 'Irina', lang: 'ru-RU' }, { name: 'Dmitry', lang: 'ru-RU' });
  const getVoices = () => {
    setTimeout(find, 50);
    return [...voices];
  };
  vi.stubGlobal('speechSynthesis', { getVoices });
  const stop = watchForVoiceBot();
  callStore.setState({ roomId: 'kitchen' });
  await new Promise((resolve) => setTimeout(resolve, 100));
  // This call gets a filled list only because an earlier one, made on entering the room, started
  // the search.
  expect(chooseVoice(getVoices(), 'male')?.name).toBe('Dmitry');
  callStore.setState({ roomId: null });
  stop();
});
