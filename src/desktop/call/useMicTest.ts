/*
 * Gives the call view a single microphone test, whose state, level and toggle come from the call
 * once joined and from a separate test before that.
 */
import { type ShownMicrophoneTest, useMicrophoneTest } from '../../calls/microphoneTest/useMicrophoneTest';
import { useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';

/** Hearing oneself: through the call's own microphone once joined, through a test microphone before. */
export function useMicTest(): ShownMicrophoneTest {
  const selfTest = useMicrophoneTest('wideCall');
  const joined = useVoice((state) => state.joined);
  const loopback = useVoice((state) => state.loopback);

  if (joined) return { ...selfTest, isOn: loopback, level: voice.micLevel, onToggle: () => voice.toggleLoopback() };

  const toggleSelfTest = () => {
    // Clears what the voice session reported earlier, so an old call error doesn't stay on screen
    // beside the new test.
    voice.clearProblem();
    selfTest.onToggle();
  };
  return { ...selfTest, onToggle: toggleSelfTest };
}
