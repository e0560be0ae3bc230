import { readRecord } from '../../../protocol/untrusted';
import { isRunning } from '../runningWork';
import type { Pages } from './environment';

type Connection = Pick<Pages, 'tell' | 'onTold'>;

/** For signing out, which ends the session of all pages. Calls back if another one has unsent work; gives the unsubscribe. */
export function askOtherPages({ tell, onTold }: Connection, onUnsent: () => void): () => void {
  const stop = onTold((message) => readRecord(message)?.unsentWork === 'found' && onUnsent());
  tell({ unsentWork: 'wanted' });
  return stop;
}

export function answerOtherPages({ tell, onTold }: Connection): () => void {
  return onTold((message) => {
    if (readRecord(message)?.unsentWork === 'wanted' && isRunning('unsent')) tell({ unsentWork: 'found' });
  });
}
