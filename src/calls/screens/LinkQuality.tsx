/*
 * Shows the quality of the call's link as a short text in the style of that quality, or nothing
 * until the call's state holds statistics. For a developer the caller's formatter writes the text
 * from the same statistics.
 */
import { classes } from '../../widgets/kit/classes';
import { useSessionState } from '../../widgets/session/SessionProvider';
import type { VoiceLinkStats } from '../manager/link/statistics';
import { useVoice } from '../session/useVoice';
import css from './LinkQuality.module.css';

/**
 * The keys are the values of `stats.quality`, which also picks the CSS class, so a new grade needs
 * both a text and a class.
 */
const QUALITY_TEXTS = { excellent: 'Отличная связь', good: 'Хорошая связь', poor: 'Слабая связь' };

/** How good the call's connection is, once it has been measured. Developers read the figures instead. */
export function LinkQuality({ formatFigures }: { formatFigures: (stats: VoiceLinkStats) => string }) {
  const stats = useVoice((state) => state.connectionStats);
  const isDev = useSessionState(({ user }) => user?.isDev);
  if (!stats) return null;
  return (
    <span className={classes(css.quality, css[stats.quality])}>
      {isDev ? formatFigures(stats) : QUALITY_TEXTS[stats.quality]}
    </span>
  );
}
