import { Clapperboard } from 'lucide-react';
import { Button } from '../../../widgets/kit/Button';
import { Sign } from '../../../widgets/kit/Sign';
import { usePartyStatus } from '../usePartyStatus';
import css from './WatchPartyMiniBanner.module.css';

interface WatchPartyMiniBannerProps {
  compact?: boolean;
  onOpen: () => void;
}

/** Stands for the open party while its screen is not shown. */
export function WatchPartyMiniBanner({ compact, onOpen }: WatchPartyMiniBannerProps) {
  const party = usePartyStatus((status) => status.summary);
  const handle = usePartyStatus((status) => status.handle);
  if (!party || !handle) return null;
  const mark = (part: string) => ({ [`data-qel-${compact ? 'wp-banner' : 'global-wp'}-${part}`]: 'true' });

  return (
    <div
      className={compact ? css.compact : css.wide}
      {...(compact ? { 'data-qel-wp-mini-banner': 'true' } : mark('mini'))}
    >
      <Sign text="🎬 " icon={Clapperboard} tone="accent" />
      <p>
        <b dir="auto">{party.name}</b>
        {party.trackTitle && !compact && ' • '}
        {party.trackTitle && <span dir="auto">{party.trackTitle}</span>}
      </p>
      <Button size="small" look="plain" {...mark('toggle')} onClick={handle.togglePlayPause}>
        {party.playing ? 'Пауза' : 'Пуск'}
      </Button>
      <Button size="small" {...mark('open')} onClick={onOpen}>
        {compact ? 'Открыть' : 'Вернуться'}
      </Button>
      <Button size="small" look="plain" {...mark('leave')} onClick={() => handle.leaveParty()}>
        Выйти
      </Button>
    </div>
  );
}
