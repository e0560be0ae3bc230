import { useStore } from 'zustand';
import { Button } from '../../../widgets/kit/Button';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { Spinner } from '../../../widgets/kit/Spinner';
import type { MessageList } from '../../list/messageList';
import css from './HistoryStatus.module.css';

/** The first page has failed. An empty list shows this instead of saying that there are no messages. */
export function HistoryFailure({ list }: { list: MessageList }) {
  return <ErrorLine onRetry={list.retry}>Не удалось загрузить сообщения</ErrorLine>;
}

interface HistoryStatusProps {
  list: MessageList;
  /** The button that loads an older page. */
  olderTexts: { idle: string; loading: string };
}

/** Stands above the rows and says what is missing there: the first page, or older ones. */
export function HistoryStatus({ list, olderTexts }: HistoryStatusProps) {
  const phase = useStore(list.store, (state) => state.phase);
  const hasMore = useStore(list.store, (state) => state.hasMore);
  const isLoadingOlder = useStore(list.store, (state) => state.isLoadingOlder);
  return (
    <>
      {/* Live messages can arrive before the first page, and must not pass for the whole history. */}
      {phase !== 'ready' && (
        <div className={css.firstPage}>
          {phase === 'failed' ? <HistoryFailure list={list} /> : <Spinner label="Загрузка…" />}
        </div>
      )}
      {hasMore && (
        <Button
          size="small"
          className={css.older}
          busy={isLoadingOlder}
          data-qel-load-older="true"
          onClick={() => void list.loadOlderMessages()}
        >
          {isLoadingOlder ? olderTexts.loading : olderTexts.idle}
        </Button>
      )}
    </>
  );
}
