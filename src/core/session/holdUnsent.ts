import { registerRunningWork } from '../runningWork';
import type { Session } from './session';

/** For an upload or the like, which ends with the page. After a sign-out nobody waits for it. */
export async function holdUnsent<Result>({ store }: Pick<Session, 'store'>, work: Promise<Result>): Promise<Result> {
  const ownId = () => store.getState().user?.id;
  const userId = ownId();
  const release = registerRunningWork(() => (ownId() === userId ? 'files' : null));
  try {
    return await work;
  } finally {
    release();
  }
}
