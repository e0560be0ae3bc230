import { useEffect } from 'react';
import { type RunningWork, registerRunningWork } from '../../core/runningWork';

/** For what somebody has typed or made, and only this component holds: a reload asks before it goes. */
export function useUnsentWork(isHeld: boolean, kind: RunningWork = 'unsent'): void {
  useEffect(() => (isHeld ? registerRunningWork(() => kind) : undefined), [isHeld, kind]);
}
