/*
 * Shows one kind of a room's media as a list. The tab's id picks an entry of `TABS`, which names
 * the list to read from the media store, the component that draws each message and the class for
 * the `<ul>`. The store's phase is looked at first: loading gives a spinner, failure gives a line
 * with a retry, and only after these does an empty list mean that there is nothing to show.
 */
import { useStore } from 'zustand';
import { classes } from '../../../widgets/kit/classes';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { Spinner } from '../../../widgets/kit/Spinner';
import colors from '../../../widgets/look/bubble.module.css';
import type { Conversation } from '../../conversation';
import css from './MediaTab.module.css';
import { SharedFile } from './SharedFile';
import type { MediaWording } from './SharedItem';
import { SharedNote } from './SharedNote';
import { SharedPhoto } from './SharedPhoto';
import { SharedVideo } from './SharedVideo';

/**
 * `list` is a key of the media store's state and of `wording.empty` alike: the tab `voice` reads
 * `state.notes` and, when that is empty, shows `wording.empty.notes`.
 */
const TABS = {
  images: { list: 'photos', Item: SharedPhoto, className: css.photos },
  videos: { list: 'videos', Item: SharedVideo, className: css.cards },
  voice: { list: 'notes', Item: SharedNote, className: css.cards },
  files: { list: 'files', Item: SharedFile, className: undefined },
} as const;

export type MediaTabId = keyof typeof TABS;

interface MediaTabProps {
  id: MediaTabId;
  conversation: Conversation;
  wording: MediaWording;
}

/** The room's media of one kind. */
export function MediaTab({ id, conversation, wording }: MediaTabProps) {
  const { media } = conversation;
  const { list, Item, className } = TABS[id];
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
  if (messages.length === 0) return <p className={css.nothing}>{wording.empty[list]}</p>;
  return (
    <ul className={classes(colors.incoming, className)}>
      {messages.map((message) => (
        <Item key={message.id} message={message} conversation={conversation} wording={wording} />
      ))}
    </ul>
  );
}
