/*
 * Picks the view for a file message from the phase of its attachment and its kind. The checks run
 * in a fixed order and the first match wins: an offer, a sticker, a picture, a failure, a video,
 * then audio, with the card for what is left. Saving is one function handed to the card, the
 * picture and the lines under the players, apart from the loading that shows the file inline. The
 * audio player keeps its own mark for a file the browser cannot play.
 */
import { Download, FileText } from 'lucide-react';
import { useRef, useState } from 'react';
import type { Message } from '../../../../protocol/records';
import { haptic } from '../../../core/native/haptic';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { IconButton } from '../../../widgets/kit/IconButton';
import { CANNOT_PLAY_TEXT } from '../../../widgets/messages/voice/playback';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { attachmentKind } from '../../attachmentKind';
import { useAttachment } from '../useAttachment';
import { useMessagePolicy } from '../useChat';
import { ChatVideo } from './ChatVideo';
import css from './FileBody.module.css';
import { FileCard } from './FileCard';
import { FileState } from './FileState';
import type { BodyProps } from './MessageBody';
import { MessageMetaLine } from './MessageMeta';
import { HighlightedFileName } from './MessageText';
import { OfferedFile } from './OfferedFile';
import { PictureBody } from './PictureBody';
import { StickerBody } from './StickerBody';
import { useExclusivePlayback } from './useExclusivePlayback';

interface FileBodyProps extends BodyProps {
  /** For pictures: the time stands on the picture, or under the card that replaces it. */
  showsMeta: boolean;
}

/** The file of a message: inline where the browser can show it, otherwise a card that saves it. */
export function FileBody({ message, isOwn, conversation, query, showsMeta }: FileBodyProps) {
  const { attachments, photos } = conversation;
  const policy = useMessagePolicy();
  const file = useAttachment(conversation, message);
  const isDev = useSessionState(({ user }) => user?.isDev ?? false);
  const kind = attachmentKind(message);
  // Depends on the message alone and not on the phase, so a file can be saved while its inline
  // copy is still loading.
  const save = () => {
    haptic();
    void attachments.downloadAttachment(message);
  };

  // Used only with the offer and the card. A picture gets the flag itself, because it may draw the
  // time on top of the image.
  const metaLine = showsMeta && <MessageMetaLine message={message} isOwn={isOwn} />;
  if (file.phase === 'offered') {
    return (
      <>
        <OfferedFile message={message} file={file} attachments={attachments} query={query} />
        {metaLine}
      </>
    );
  }
  // Comes after the offer, so a sticker that waits for a tap looks like any other offered file.
  if (kind === 'sticker') return <StickerBody message={message} file={file} offer={conversation.stickerOffer} />;
  // Undefined means that nothing is loading, while 0 is real progress. The checks therefore
  // compare with undefined and do not test for truth.
  const percent = file.phase === 'loading' ? file.percent : undefined;
  // The hint rounds and the bar does not: at 41.6 the text gets 42 and the card 41.6.
  const hint =
    percent === undefined
      ? `${policy.formatSize(message.fileSize)} • Скачать`
      : policy.loadingInBackground(Math.round(percent), isDev);
  // Built ahead of the branches because it serves twice: as the picture's fallback and as the view
  // of kinds without a player.
  const card = (
    <>
      <FileCard icon={FileText} message={message} hint={hint} query={query} percent={percent} onClick={save} />
      {metaLine}
    </>
  );
  // Has to stay above the failure check. A failed picture then still reaches its own view,
  // together with the card to fall back on.
  if (kind === 'picture') {
    return (
      <PictureBody
        message={message}
        isOwn={isOwn}
        file={file}
        sizes={attachments.sizes}
        showsMeta={showsMeta}
        fallback={card}
        onOpen={() => photos.show(message)}
        onSave={save}
      />
    );
  }
  // From here a failure replaces the whole body, including the line with the download button.
  if (file.phase === 'failed') return <FileState message={message} file={file} />;
  // Loading needs no branch here, since the video component draws that state inside its frame.
  if (kind === 'video') {
    return (
      <>
        <ChatVideo message={message} file={file} sizes={attachments.sizes} onDownload={save} />
        {policy.videoHasFileLine && (
          <FileLine message={message} query={query} saveLabel="Скачать видео" defaultName="Видео" onSave={save} />
        )}
      </>
    );
  }
  // What remains after the video is either audio or a kind with nothing to play, which gets the
  // card.
  if (kind !== 'audio') return card;
  return (
    <div className={css.audio}>
      <div className={css.player}>
        {file.phase === 'ready' ? (
          <AudioPlayer messageId={message.id} url={file.url} />
        ) : (
          <FileState message={message} file={file} />
        )}
      </div>
      <FileLine message={message} query={query} saveLabel="Скачать аудио" defaultName="Аудиофайл" onSave={save} />
    </div>
  );
}

function AudioPlayer({ messageId, url }: { messageId: string; url: string }) {
  const player = useRef<HTMLAudioElement>(null);
  const pauseOthers = useExclusivePlayback(player, messageId);
  // Remembers which URL failed and not merely that one did, so a new URL for the same message is
  // tried afresh.
  const [brokenUrl, setBrokenUrl] = useState<string>();
  if (url === brokenUrl) return <ErrorLine>{CANNOT_PLAY_TEXT}</ErrorLine>;
  return (
    // biome-ignore lint/a11y/useMediaCaption: a user's file has no captions
    <audio
      ref={player}
      src={url}
      controls
      controlsList="nodownload"
      preload="metadata"
      onPlay={pauseOthers}
      onError={() => setBrokenUrl(url)}
    />
  );
}

interface FileLineProps {
  message: Message;
  query: string;
  saveLabel: string;
  /**
   * Replaces an empty file name as well as a missing one, and goes through the same search
   * marking.
   */
  defaultName: string;
  onSave: () => void;
}

/** The name, size and download button under a player. */
function FileLine({ message, query, saveLabel, defaultName, onSave }: FileLineProps) {
  const { formatSize } = useMessagePolicy();
  return (
    <div className={css.line}>
      <span className="qel-one-line">
        <HighlightedFileName name={message.fileName || defaultName} query={query} />
      </span>
      <small> • {formatSize(message.fileSize)}</small>
      <IconButton icon={Download} label={saveLabel} size="small" onClick={onSave} />
    </div>
  );
}
