import { nativeSetAudioRoute } from '../../core/native/callAudio';
import { announceMedia } from '../../widgets/voice/mediaEvents';
import { audioPreferences } from '../preferences';

/** For everything that is heard: calls follow the preferences, voice notes the announcement, the Android shell its own word. */
export function chooseOutput(outputId: string): void {
  audioPreferences.set({ outputId });
  void nativeSetAudioRoute(outputId);
  announceMedia('qel-audio-output-changed', outputId === 'default' ? '' : outputId);
}
