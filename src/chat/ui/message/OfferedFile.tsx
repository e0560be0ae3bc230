/*
 * Draws the card that stands in for a file until the user asks for it. The kind of attachment
 * picks the icon and the wording, and the layout's policy supplies the texts. A tap starts the
 * load through `attachments`; once the message counts as wanted there, `useAttachment` stops
 * reporting `offered` and the caller draws something else.
 */
import { Download, FileText, Film, Image, type LucideIcon, Music } from 'lucide-react';
import type { Message } from '../../../../protocol/records';
import { haptic } from '../../../core/native/haptic';
import { IconButton } from '../../../widgets/kit/IconButton';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { type AttachmentKind, attachmentKind } from '../../attachmentKind';
import type { Attachments } from '../../files/attachments';
import type { AttachmentView } from '../useAttachment';
import { useMessagePolicy } from '../useChat';
import css from './FileBody.module.css';
import { FileCard } from './FileCard';

const ICONS: Partial<Record<AttachmentKind, LucideIcon>> = { picture: Image, video: Film, audio: Music };

interface OfferedFileProps {
  message: Message;
  file: Extract<AttachmentView, { phase: 'offered' }>;
  attachments: Attachments;
  query: string;
}

/** The card of a file that is too large to load without a tap. */
export function OfferedFile({ message, file: { size, percent }, attachments, query }: OfferedFileProps) {
  const policy = useMessagePolicy();
  const isDev = useSessionState(({ user }) => user?.isDev ?? false);
  const kind = attachmentKind(message);
  // Compared with `undefined` because 0 is a real value: a load at 0 percent has begun, and a
  // truthiness test would show the tap hint again. While this is true the card has no click
  // handler, so a second tap can't call `load` again.
  const isLoading = percent !== undefined;
  const status = isLoading ? policy.loadingAfterTap(Math.round(percent), isDev) : policy.tapToLoad(kind);
  const load = () => {
    haptic();
    void attachments.loadAttachmentOnTap(message);
  };

  const card = (
    <FileCard
      icon={ICONS[kind] ?? FileText}
      message={message}
      hint={`${policy.formatSize(size)} • ${status}`}
      query={query}
      isOffer
      percent={percent}
      onClick={isLoading ? undefined : load}
    />
  );
  // Saving calls `downloadAttachment`, apart from the card's own load.
  if (kind !== 'video' || !policy.offeredVideoHasSaveButton) return card;
  return (
    <div className={css.cardWithButton}>
      {card}
      <IconButton
        icon={Download}
        label="Скачать видео на диск"
        size="small"
        disabled={isLoading}
        onClick={() => void attachments.downloadAttachment(message)}
      />
    </div>
  );
}
