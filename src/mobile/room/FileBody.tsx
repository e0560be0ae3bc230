/*
 * Chooses how the file of a message appears and lets the person save it. The attachment's phase
 * and kind decide together, and the order of the checks matters: a file still on offer comes
 * first, then pictures, then failures, then video and audio, and the plain card is left for the
 * rest. Saving goes through the same `save` for all of them, while an offered file is first loaded
 * by its own card. Both work on the conversation's attachments, and the new phase comes back
 * through `useAttachment`.
 */
import { Download, FileText, Film, Image, type LucideIcon, Music } from 'lucide-react';
import { useRef } from 'react';
import type { Message } from '../../../protocol/records';
import { type AttachmentKind, attachmentKind } from '../../chat/attachmentKind';
import type { Attachments } from '../../chat/attachments';
import { type AttachmentView, useAttachment } from '../../chat/useAttachment';
import { haptic } from '../../core/native/haptic';
import { formatSize } from '../../widgets/format/size';
import { IconButton } from '../../widgets/kit/IconButton';
import { useSessionState } from '../../widgets/session/SessionProvider';
import css from './FileBody.module.css';
import { FileCard } from './FileCard';
import { FileState } from './FileState';
import type { BodyProps } from './MessageBody';
import { MobileChatVideo } from './MobileChatVideo';
import { PictureBody } from './PictureBody';
import { useMediaTurn } from './useMediaTurn';

/**
 * Kinds without an entry get the `FileText` icon where this is read.
 */
const SIGNS: Partial<Record<AttachmentKind, LucideIcon>> = { picture: Image, video: Film, audio: Music };

/** The file of a message: shown where the browser can, else a card that puts it on the device. */
export function FileBody({ message, conversation }: BodyProps) {
  const { attachments, photos } = conversation;
  const file = useAttachment(conversation, message);
  const kind = attachmentKind(message);
  const save = () => {
    haptic();
    void attachments.save(message);
  };

  // Asked before the kind, so that even a picture or a video waits as a card until the person
  // wants it loaded.
  if (file.phase === 'offered')
    return <OfferedFile message={message} percent={file.percent} attachments={attachments} />;
  const card = (
    <FileCard icon={FileText} message={message} hint={`${formatSize(message.fileSize)} • Скачать`} onClick={save} />
  );
  // Stands before the check for failures, so `PictureBody` receives failed files too and has to
  // deal with that phase itself.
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
      <Sound message={message} file={file} />
      <FileLine message={message} label="Скачать аудио" fallback="Аудиофайл" onSave={save} />
    </div>
  );
}

interface OfferedFileProps {
  message: Message;
  percent: number | undefined;
  attachments: Attachments;
}

/** Too large to come by itself. */
function OfferedFile({ message, percent, attachments }: OfferedFileProps) {
  const isDev = useSessionState(({ user }) => user?.isDev);
  // Compared with `undefined` because 0 is a real value: a load that has just begun must read
  // "Загрузка: 0%" and not invite another tap. A percent of 41.6 is shown as 42%.
  const isLoading = percent !== undefined;
  const state = isLoading
    ? `${isDev ? 'Расшифровка' : 'Загрузка'}: ${Math.round(percent)}%`
    : 'Нажмите, чтобы загрузить';
  const load = () => {
    haptic();
    void attachments.load(message);
  };
  // While loading, the card has no `onClick`, so a second tap can't call `load` again.
  return (
    <FileCard
      icon={SIGNS[attachmentKind(message)] ?? FileText}
      message={message}
      hint={`${formatSize(message.fileSize)} • ${state}`}
      isOffer
      percent={percent}
      onClick={isLoading ? undefined : load}
    />
  );
}

/**
 * Until the file is ready `src` is `undefined`, which leaves the attribute out: the player is
 * already there but has nothing to play. Starting playback calls `takeTurn`, which is tied to this
 * element and the message id.
 */
function Sound({ message, file }: { message: Message; file: AttachmentView }) {
  const player = useRef<HTMLAudioElement>(null);
  const takeTurn = useMediaTurn(player, message.id);
  return (
    // biome-ignore lint/a11y/useMediaCaption: somebody's file
    <audio
      ref={player}
      src={file.phase === 'ready' ? file.url : undefined}
      controls
      controlsList="nodownload"
      preload="metadata"
      onPlay={takeTurn}
    />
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
      <span>{message.fileName || fallback}</span>
      <small> • {formatSize(message.fileSize)}</small>
      <IconButton icon={Download} label={label} size="small" onClick={onSave} />
    </div>
  );
}
