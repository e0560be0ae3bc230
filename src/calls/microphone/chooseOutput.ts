import { nativeSetAudioRoute } from '../../core/native/callAudio';
import { announceMedia } from '../../widgets/messages/voice/mediaEvents';
import { audioPreferences } from '../preferences';

/** Sets the output everywhere: in the preferences for calls, by an event for voice notes, and in the Android shell. */
export function chooseOutput(outputId: string): void {
  audioPreferences.set({ outputId });
  void nativeSetAudioRoute(outputId);
  announceMedia('qel-audio-output-changed', outputId === 'default' ? '' : outputId);
}
