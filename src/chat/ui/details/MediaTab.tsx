import { useStore } from 'zustand';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { Spinner } from '../../../widgets/kit/Spinner';
import colors from '../../../widgets/look/bubble.module.css';
import type { Conversation } from '../../conversation';
import css from './MediaTab.module.css';
import { SharedFile } from './SharedFile';
import { SharedNote } from './SharedNote';
import { SharedPhoto } from './SharedPhoto';
import { SharedVideo } from './SharedVideo';

const TABS = {
  images: { list: 'photos', Item: SharedPhoto, className: css.photos, empty: 'В этом чате пока нет фотографий' },
  videos: { list: 'videos', Item: SharedVideo, className: css.cards, empty: 'В этом чате пока нет видео' },
  voice: {
    list: 'notes',
    Item: SharedNote,
    className: css.cards,
    empty: 'В этом чате пока нет голосовых и кружочков',
  },
  files: { list: 'files', Item: SharedFile, className: undefined, empty: 'В этом чате пока нет файлов и документов' },
} as const;

export type MediaTabId = keyof typeof TABS;

/** What was shared in the room, of one kind. */
export function MediaTab({ id, conversation }: { id: MediaTabId; conversation: Conversation }) {
  const { media } = conversation;
  const { list, Item, className, empty } = TABS[id];
  const phase = useStore(media.store, (state) => state.phase);
  const messages = useStore(media.store, (state) => state[list]);

  if (phase === 'loading') {
    return (
      <p className={css.nothing} role="status">
        <Spinner /> Загрузка истории…
      </p>
    );
  }
  if (phase === 'failed') return <ErrorLine onRetry={media.retry}>Не удалось загрузить историю</ErrorLine>;
  if (messages.length === 0) return <p className={css.nothing}>{empty}</p>;
  return (
    <ul className={`${colors.incoming} ${className ?? ''}`}>
      {messages.map((message) => (
        <Item key={message.id} message={message} conversation={conversation} />
      ))}
    </ul>
  );
}
