import { Download, FileText, Film, Image, type LucideIcon, Music } from 'lucide-react';
import { useRef } from 'react';
import type { Message } from '../../../../protocol/records';
import { excerpt } from '../../../core/excerpt';
import { haptic } from '../../../core/native/haptic';
import { formatSize } from '../../../widgets/format/size';
import { IconButton } from '../../../widgets/kit/IconButton';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { type AttachmentKind, attachmentKind } from '../../attachmentKind';
import type { Attachments } from '../../files/attachments';
import { useAttachment } from '../useAttachment';
import { MobileChatVideo } from './ChatVideo';
import css from './FileBody.module.css';
import { FileCard } from './FileCard';
import { describeLoading, FileState } from './FileState';
import type { BodyProps } from './MessageBody';
import { PictureBody } from './PictureBody';
import { useMediaTurn } from './useMediaTurn';

const SIGNS: Partial<Record<AttachmentKind, LucideIcon>> = { picture: Image, video: Film, audio: Music };

/** The file of a message: shown where the browser can, else a card that puts it on the device. */
export function FileBody({ message, conversation }: BodyProps) {
  const { attachments, photos } = conversation;
  const file = useAttachment(conversation, message);
  const kind = attachmentKind(message);
  const isDev = useSessionState(({ user }) => user?.isDev);
  const save = () => {
    haptic();
    void attachments.save(message);
  };

  if (file.phase === 'offered')
    return <OfferedFile message={message} size={file.size} percent={file.percent} attachments={attachments} />;
  const percent = file.phase === 'loading' ? file.percent : undefined;
  const hint = percent === undefined ? `${formatSize(message.fileSize)} • Скачать` : describeLoading(percent, isDev);
  const card = <FileCard icon={FileText} message={message} hint={hint} percent={percent} onClick={save} />;
  if (kind === 'picture') {
    return (
      <PictureBody
        message={message}
        file={file}
        sizes={attachments.sizes}
        instead={card}
        onOpen={() => photos.show(message)}
        onSave={save}
      />
    );
  }
  if (file.phase === 'failed') return <FileState file={file} />;
  if (kind === 'video') {
    return (
      <>
        <MobileChatVideo message={message} file={file} sizes={attachments.sizes} onDownload={save} />
        <FileLine message={message} label="Скачать видео" fallback="Видео" onSave={save} />
      </>
    );
  }
  if (kind !== 'audio') return card;
  return (
    <div className={css.audio}>
      <div className={css.player}>
        {file.phase === 'ready' ? <Sound message={message} url={file.url} /> : <FileState file={file} />}
      </div>
      <FileLine message={message} label="Скачать аудио" fallback="Аудиофайл" onSave={save} />
    </div>
  );
}

interface OfferedFileProps {
  message: Message;
  size: number;
  percent: number | undefined;
  attachments: Attachments;
}

/** Too large to come by itself. */
export function OfferedFile({ message, size, percent, attachments }: OfferedFileProps) {
  const isDev = useSessionState(({ user }) => user?.isDev);
  const isLoading = percent !== undefined;
  const state = isLoading
    ? `${isDev ? 'Расшифровка' : 'Загрузка'}: ${Math.round(percent)}%`
    : 'Нажмите, чтобы загрузить';
  const load = () => {
    haptic();
    void attachments.load(message);
  };
  return (
    <FileCard
      icon={SIGNS[attachmentKind(message)] ?? FileText}
      message={message}
      hint={`${formatSize(size)} • ${state}`}
      isOffer
      percent={percent}
      onClick={isLoading ? undefined : load}
    />
  );
}

function Sound({ message, url }: { message: Message; url: string }) {
  const player = useRef<HTMLAudioElement>(null);
  const takeTurn = useMediaTurn(player, message.id);
  return (
    // biome-ignore lint/a11y/useMediaCaption: somebody's file
    <audio ref={player} src={url} controls controlsList="nodownload" preload="metadata" onPlay={takeTurn} />
  );
}

interface FileLineProps {
  message: Message;
  label: string;
  fallback: string;
  onSave: () => void;
}

/** What it is, under its player. */
function FileLine({ message, label, fallback, onSave }: FileLineProps) {
  return (
    <div className={css.line}>
      <span dir="auto">{excerpt(message.fileName || fallback)}</span>
      <small> • {formatSize(message.fileSize)}</small>
      <IconButton icon={Download} label={label} size="small" onClick={onSave} />
    </div>
  );
}
