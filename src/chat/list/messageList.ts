import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import type { OpenRoom, Phase } from '../../core/session/sessionState';
import type { ChatContext } from '../chatContext';
import { arrangeRows, type RowBlock } from './rows';

export interface MessageListState {
  /** "failed" is an error line with "Повторить"; a new connection tries again by itself. */
  phase: Phase;
  /** Oldest first. */
  messages: readonly Message[];
  /** The same messages, arranged for `MessageRows`. */
  blocks: readonly RowBlock[];
  hasMore: boolean;
  isLoadingOlder: boolean;
}

/** The loaded messages of the room. */
export interface MessageList {
  readonly store: StoreApi<MessageListState>;
  find(messageId: string): Message | undefined;
  loadOlderMessages(): Promise<void>;
  retry(): void;
}

const CLOSED: MessageListState = { phase: 'loading', messages: [], blocks: [], hasMore: false, isLoadingOlder: false };

/** `show` gets what the session holds of the room; null while another one is open. */
export function createMessageList(context: ChatContext): MessageList & { show(open: OpenRoom | null): void } {
  const { session } = context;
  const store = createStore<MessageListState>(() => CLOSED);

  return {
    store,
    find: (messageId) => store.getState().messages.find(({ id }) => id === messageId),

    show: (open) => {
      const userId = session.store.getState().user?.id ?? '';
      store.setState(
        open
          ? {
              phase: open.phase,
              messages: open.messages,
              blocks: arrangeRows(store.getState().blocks, open.messages, userId),
              hasMore: open.hasMore,
              isLoadingOlder: open.loadingOlder,
            }
          : CLOSED,
      );
    },

    loadOlderMessages: async () => {
      try {
        await session.loadOlderMessages();
      } catch (error) {
        context.showFailure(error, context.getPolicy().texts.olderNotLoaded);
      }
    },
    retry: () => void session.reloadOpenRoom(),
  };
}
