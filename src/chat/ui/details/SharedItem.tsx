import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { Message } from '../../../../protocol/records';
import { formatListTime } from '../../../widgets/format/times';
import { Button } from '../../../widgets/kit/Button';
import { Card } from '../../../widgets/kit/Card';
import type { Conversation } from '../../conversation';
import { hasActivePlayer } from '../../list/nearness';
import { NearContext } from '../MessageRows';
import type { AttachmentView } from '../useAttachment';
import css from './SharedItem.module.css';

export interface SharedItemProps {
  message: Message;
  conversation: Conversation;
}

/** Lets the files inside load only when somebody is about to see them: there may be hundreds. */
export function WhenSeen({ className, children }: { className?: string; children: ReactNode }) {
  const place = useRef<HTMLLIElement>(null);
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    const follow: IntersectionObserverCallback = (entries) => {
      for (const { target, isIntersecting } of entries) setNear(isIntersecting || hasActivePlayer(target));
    };
    const watcher = new IntersectionObserver(follow, { scrollMargin: '50%' } as IntersectionObserverInit);
    if (place.current) watcher.observe(place.current);
    return () => watcher.disconnect();
  }, []);
  return (
    <li ref={place} className={className}>
      <NearContext value={isNear}>{children}</NearContext>
    </li>
  );
}

/** A player with the words that tell it from the others. */
export function SharedCard({ title, message, children }: { title: string; message: Message; children: ReactNode }) {
  return (
    <Card className={css.card}>
      <header>
        <b>{title}</b>
        <time>{formatListTime(message.createdAt)}</time>
      </header>
      {children}
    </Card>
  );
}

interface LoadButtonProps extends SharedItemProps {
  file: AttachmentView;
  label: string;
}

/** In the place of a player whose file isn't here. */
export function LoadButton({ file, label, message, conversation }: LoadButtonProps) {
  const load = loadAction(file, () => void conversation.attachments.load(message, 'details'));
  return (
    <Button disabled={!load} onClick={load}>
      {load ? label : `Загрузка ${percentOf(file)}%`}
    </Button>
  );
}

/** What a tap does while the file isn't here; nothing while it comes. */
export function loadAction(file: AttachmentView, load: () => void): (() => void) | undefined {
  if (file.phase === 'failed') return file.retry;
  if (file.phase === 'idle') return load;
  return file.phase === 'offered' && file.percent === undefined ? load : undefined;
}

export function percentOf(file: AttachmentView): number {
  return 'percent' in file ? Math.round(file.percent ?? 0) : 0;
}
