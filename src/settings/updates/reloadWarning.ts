import type { UpdateLoss, UpdaterEnvironment } from './updaterContext';

const WARNINGS = {
  call: 'Обновление прервёт звонок. Нажмите ещё раз, чтобы обновить',
  unsent: 'Неотправленное пропадёт. Нажмите ещё раз, чтобы обновить',
} satisfies Record<UpdateLoss, string>;

/** An earlier press is a double click, and by a later one the warning is forgotten. */
const CONFIRMATION_MS = { from: 600, until: 15_000 };

/** The returned function says whether the interface may be reloaded. If that would end something, it warns first. */
export function createReloadWarning({ clock, getRunningWork, showToast }: UpdaterEnvironment): () => boolean {
  let warnedAt = Number.NEGATIVE_INFINITY;

  return () => {
    const work = getRunningWork();
    const elapsed = clock.now() - warnedAt;
    if (!work || (elapsed >= CONFIRMATION_MS.from && elapsed <= CONFIRMATION_MS.until)) return true;
    warnedAt = clock.now();
    showToast(WARNINGS[work], 'error');
    return false;
  };
}
