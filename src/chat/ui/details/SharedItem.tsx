import type { ReactNode } from 'react';
import type { Message } from '../../../../protocol/records';
import { OneLine } from '../../../widgets/format/OneLine';
import { Button } from '../../../widgets/kit/Button';
import { Card } from '../../../widgets/kit/Card';
import type { MediaLists } from '../../actions/mediaHistory';
import type { Conversation } from '../../conversation';
import type { AttachmentView } from '../useAttachment';
import css from './SharedItem.module.css';

/** The texts of the media tabs that differ by layout. */
export interface MediaWording {
  empty: Record<keyof MediaLists, string>;
  formatTime(time: number): string;
  formatSize(bytes: number): string;
  /** For the button that opens the photo. */
  photoLabel(message: Message): string;
  videoTitle(message: Message): string;
  noteTitle(message: Message): string;
  /** Follows a file's size. `percent` is set while the file downloads. */
  fileStatus(message: Message, percent?: number): string;
  /** Stands for a photo or note that is still loading, in place of its progress. */
  placeholder?: string;
}

export interface SharedItemProps {
  message: Message;
  conversation: Conversation;
  wording: MediaWording;
}

interface SharedCardProps {
  title: string;
  isFileName?: boolean;
  time: string;
  children: ReactNode;
}

/** A player under a title and a time. */
export function SharedCard({ title, isFileName, time, children }: SharedCardProps) {
  return (
    <Card className={css.card}>
      <header>
        <b>
          <OneLine text={title} isFileName={isFileName} />
        </b>
        <time>{time}</time>
      </header>
      {children}
    </Card>
  );
}

interface LoadButtonProps extends Omit<SharedItemProps, 'wording'> {
  file: AttachmentView;
  label: string;
}

/** Replaces a player whose file is not loaded. */
export function LoadButton({ file, label, message, conversation }: LoadButtonProps) {
  const load = loadAction(file, () => void conversation.attachments.loadAttachmentOnTap(message, 'details'));
  return (
    <Button disabled={!load} onClick={load}>
      {load ? label : `Загрузка ${percentOf(file)}%`}
    </Button>
  );
}

/** It failed to load, or is too large to load by itself: only a tap brings it. */
export function isForTap({ phase }: AttachmentView): boolean {
  return phase === 'failed' || phase === 'offered';
}

/** What a tap does for a file that is not loaded; undefined while it is loading. */
export function loadAction(file: AttachmentView, load: () => void): (() => void) | undefined {
  if (file.phase === 'failed') return file.retry;
  if (file.phase === 'idle') return load;
  return file.phase === 'offered' && file.percent === undefined ? load : undefined;
}

export function percentOf(file: AttachmentView): number {
  return 'percent' in file ? Math.round(file.percent ?? 0) : 0;
}
