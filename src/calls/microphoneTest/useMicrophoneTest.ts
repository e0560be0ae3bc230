/*
 * Ties one microphone test to the life of a React component: its store drives the rendering, and
 * the toggle starts or stops it. Joining a call stops it as well as unmounting does, and a call
 * also wipes the problem shown.
 */
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { showNotice } from '../../widgets/notices/notices';
import { callStore } from '../session/callState';
import { MicrophoneTest, type MicrophoneTestState } from './microphoneTest';
import type { TestPlace } from './openMicrophone';

export interface ShownMicrophoneTest extends MicrophoneTestState {
  /**
   * Handed on as a store, not as a number, so that its many changes don't render the component
   * that uses the hook.
   */
  level: StoreApi<number>;
  onToggle: () => void;
  clearProblem: () => void;
}

/** A test that ends with the screen, or when a call begins. */
export function useMicrophoneTest(place: TestPlace): ShownMicrophoneTest {
  const [test] = useState(() => new MicrophoneTest(place));
  const state = useStore(test.store);

  useEffect(() => {
    const unsubscribe = callStore.subscribe((now, before) => {
      // Only a step from false to true counts, so other changes of the call's state leave a
      // running test alone.
      const isJoining = (now.connecting && !before.connecting) || (now.joined && !before.joined);
      if (!isJoining) return;
      test.stop();
      test.clearProblem();
    });
    return () => {
      unsubscribe();
      test.stop();
    };
  }, [test]);

  const toggle = async () => {
    if (state.isOn) return test.stop();
    const problem = await test.start();
    // In the settings the error line may be scrolled out of sight.
    if (problem && place === 'settings') showNotice(problem, 'error');
  };
  return { ...state, level: test.level, onToggle: () => void toggle(), clearProblem: () => test.clearProblem() };
}
