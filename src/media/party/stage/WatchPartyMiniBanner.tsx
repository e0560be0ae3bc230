/*
 * Shows the party's title and track in one strip, with buttons to play or pause, open and leave.
 * What it displays comes from the status summary, and the actions go to the status handle, except
 * opening, which is left to the caller through onOpen. The microphone sign depends on the call
 * store alone.
 */
import { Clapperboard, Mic } from 'lucide-react';
import { useStore } from 'zustand';
import { callStore, isInRoomCall } from '../../../calls/session/callState';
import { Button } from '../../../widgets/kit/Button';
import { EmojiIcon } from '../../../widgets/kit/EmojiIcon';
import { Icon } from '../../../widgets/kit/Icon';
import { usePartyStatus } from '../usePartyStatus';
import css from './WatchPartyMiniBanner.module.css';

const MICROPHONE_IS_ON = 'Микрофон включён: вас слышно в комнате';

interface WatchPartyMiniBannerProps {
  compact?: boolean;
  onOpen: () => void;
}

/** Stands for the open party while its screen is not shown. */
export function WatchPartyMiniBanner({ compact, onOpen }: WatchPartyMiniBannerProps) {
  const party = usePartyStatus((status) => status.summary);
  const handle = usePartyStatus((status) => status.handle);
  // A party's voice channel has no call bar, so this is the only sign of its open microphone.
  const isHeard = useStore(callStore, (call) => call.roomId !== null && !isInRoomCall(call) && !call.muted);
  // Both are needed, the summary to show and the handle to act. The return must stay below the
  // hooks, since React needs the same hooks in the same order at each render.
  if (!party || !handle) return null;
  // Builds a marker attribute for each arrangement: 'toggle' gives data-qel-wp-banner-toggle when
  // compact and data-qel-global-wp-toggle otherwise. The compact root has a fixed name outside
  // this pattern.
  const mark = (part: string) => ({ [`data-qel-${compact ? 'wp-banner' : 'global-wp'}-${part}`]: 'true' });

  return (
    <div
      className={compact ? css.compact : css.wide}
      {...(compact ? { 'data-qel-wp-mini-banner': 'true' } : mark('mini'))}
    >
      <EmojiIcon text="🎬 " icon={Clapperboard} tone="accent" />
      <p>
        <b dir="auto">{party.name}</b>
        {party.trackTitle && !compact && ' • '}
        {party.trackTitle && <span dir="auto">{party.trackTitle}</span>}
      </p>
      {isHeard && (
        <span className={css.microphone} role="img" aria-label={MICROPHONE_IS_ON} title={MICROPHONE_IS_ON}>
          <Icon of={Mic} size={16} />
        </span>
      )}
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
