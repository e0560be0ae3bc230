import { useEffect } from 'react';
import { registerRunningWork } from '../../core/runningWork';

/** For what somebody has typed or made, and only this component holds: a reload asks before it goes. */
export function useUnsentWork(isHeld: boolean): void {
  useEffect(() => (isHeld ? registerRunningWork(() => 'unsent') : undefined), [isHeld]);
}
