/*
 * Stacks the bars that sit between a chat's header and its messages: connection state, search,
 * uploads, the pinned message and a gesture hint. Most of them get the conversation or a part of
 * it, and only the search bar is switched on and off here. The functions below turn upload
 * progress into the text for the upload bar.
 */
import { useStore } from 'zustand';
import type { Conversation } from '../../chat/conversation';
import { PinnedBanner } from '../../chat/ui/bars/PinnedBanner';
import { ReconnectingBanner } from '../../chat/ui/bars/ReconnectingBanner';
import { SearchBar, type SearchBarTexts } from '../../chat/ui/bars/SearchBar';
import { UploadBar } from '../../chat/ui/bars/UploadBar';
import type { UploadProgress } from '../../core/transfer/transfer';
import { formatSize } from '../../widgets/format/size';
import css from './Banners.module.css';
import { GestureHint } from './GestureHint';

const SEARCH_TEXTS = {
  placeholder: 'Поиск в сообщениях...',
  label: 'Поиск в сообщениях',
  previousTitle: 'Предыдущее',
  nextTitle: 'Следующее',
} satisfies SearchBarTexts;

/** Everything between the header and the messages. */
export function Banners({ conversation }: { conversation: Conversation }) {
  // The selector narrows the store to one flag, so typing a query does not by itself render all
  // the bars again.
  const isSearching = useStore(conversation.search.store, ({ isOpen }) => isOpen);
  return (
    <>
      <ReconnectingBanner />
      {isSearching && <SearchBar search={conversation.search} texts={SEARCH_TEXTS} />}
      <UploadBar roomId={conversation.roomId} renderProgress={describeProgress} />
      <div className={css.reminders}>
        <PinnedBanner
          conversation={conversation}
          marker="data-qel-m-pinned-banner"
          unpinMarker="data-qel-m-unpin-btn"
        />
        <GestureHint />
      </div>
    </>
  );
}

/**
 * Joins the amount and the rounded share: 41.6 percent of 12 MB loaded as 5 MB would read
 * "5.0/12.0 МБ • 42%".
 */
function describeProgress(progress: UploadProgress): string {
  return `${formatTransferBytes(progress)} • ${Math.round(progress.percent)}%`;
}

const MB = 1024 ** 2;

/** "1.5/12.0 МБ", below that "10 КБ / 300 КБ". */
function formatTransferBytes({ loadedBytes, totalBytes }: UploadProgress): string {
  // The total alone picks the format, so the text does not switch units during an upload. With 10
  // KB of 12 MB loaded it reads "0.0/12.0 МБ". A total of exactly 1,048,576 bytes already counts
  // as megabytes.
  if (totalBytes < MB) return `${formatSize(loadedBytes)} / ${formatSize(totalBytes)}`;
  return `${(loadedBytes / MB).toFixed(1)}/${(totalBytes / MB).toFixed(1)} МБ`;
}
