import { createStore, type StoreApi } from 'zustand/vanilla';
import { BLANK_PERSONA, type RoomBot, type RoomBotPersona } from '../../../protocol/bots/roomBot';
import { Failure, failureText, isAbortError, isDefiniteRefusal, ServerRefusal } from '../../core/failure';
import { ROTATION_OWED_TEXT } from '../../core/session/keys/rotation';
import { onReconnect } from '../../core/session/onReconnect';
import type { Session } from '../../core/session/session';
import { findRoom } from '../../core/session/sessionState';
import { createLatest } from '../../core/tools/latest';
import { type Notice, showNotice } from '../../widgets/notices/notices';
import type { ServiceState } from './botStatus';
import { cleanPersona } from './persona';
import { createRoomBotClient } from './roomBotClient';

/** Stands in for the id of the bot that is being added. */
export const NEW_BOT = '';

export interface RoomBotsState {
  bots: readonly RoomBot[];
  service: ServiceState;
  maxBotsForUser: number;
  /** Why the last load failed. The list stays as it was. */
  loadError: string;
  /** Why the last action failed. */
  error: string;
  /** What was typed and not yet saved, by bot id. It outlasts the panel, which any tap beside it closes. */
  drafts: ReadonlyMap<string, RoomBotPersona>;
  /** Ids of the bots with a running action. */
  busy: readonly string[];
  /** Ids of the bots whose character card is being written. */
  generating: readonly string[];
}

/** The bots of one room. Actions report their own outcome, and resolve to whether they succeeded. */
export interface RoomBots {
  readonly store: StoreApi<RoomBotsState>;
  /** Loads the list and keeps it current. Returns the unsubscribe. */
  open(): () => void;
  loadRoomBots(): Promise<void>;
  clearError(): void;
  editDraft(botId: string, patch: Partial<RoomBotPersona>): void;
  discardDraft(botId: string): void;
  generateCharacterCard(botId: string): Promise<boolean>;
  submitNewRoomBot(): Promise<boolean>;
  saveRoomBotEdit(bot: RoomBot): Promise<boolean>;
  toggleRoomBotPause(bot: RoomBot): Promise<boolean>;
  giveRoomKeyToBot(bot: RoomBot): Promise<boolean>;
  clearRoomBotMemory(bot: RoomBot): Promise<boolean>;
  deleteRoomBot(bot: RoomBot): Promise<boolean>;
  /** The room is gone, or the session: what still arrives is not announced. */
  dispose(): void;
}

/** What a form shows: the draft, else the bot as it is saved. */
export function draftOf({ drafts, bots }: RoomBotsState, botId: string): RoomBotPersona {
  return drafts.get(botId) ?? bots.find(({ id }) => id === botId) ?? BLANK_PERSONA;
}

export function createRoomBots(session: Session, roomId: string): RoomBots {
  const client = createRoomBotClient(session, roomId);
  const store = createStore<RoomBotsState>(() => ({
    bots: [],
    service: 'pending',
    maxBotsForUser: 1,
    loadError: '',
    error: '',
    drafts: new Map(),
    busy: [],
    generating: [],
  }));
  const loads = createLatest();
  let viewers = 0;
  let stopFollowing: (() => void) | undefined;
  let isDisposed = false;

  async function loadRoomBots() {
    if (isDisposed) return;
    const { isLatest } = loads.begin();
    store.setState({ loadError: '' });
    try {
      const { bots, serviceConfigured, maxBotsForUser } = await client.fetchRoomBots();
      if (!isLatest()) return;
      store.setState({ bots, maxBotsForUser, service: serviceConfigured ? 'configured' : 'notConfigured' });
    } catch (error) {
      if (!isLatest() || isAbortError(error)) return;
      store.setState({ loadError: failureText(error, 'Не удалось загрузить AI-бота группы') });
    }
  }

  /** Bots come and go as members, and a new room key leaves them all without one. */
  function followRoom(): () => void {
    const stops = [
      onReconnect(session, () => void loadRoomBots()),
      session.onMembersChange((changedRoomId) => {
        if (changedRoomId === roomId) void loadRoomBots();
      }),
      session.store.subscribe((now, before) => {
        if (now.rooms === before.rooms) return;
        const room = findRoom(now, roomId);
        if (room && room.keyEpoch !== findRoom(before, roomId)?.keyEpoch) void loadRoomBots();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }

  /** Shows an answer at once. It may have crossed other changes, and so may a running load: a new load settles both. */
  function changeBots(change: (bots: readonly RoomBot[]) => readonly RoomBot[]): Promise<void> {
    store.setState(({ bots }) => ({ bots: change(bots) }));
    return loadRoomBots();
  }

  function replaceBot(bot: RoomBot): RoomBot {
    void changeBots((bots) => bots.map((listed) => (listed.id === bot.id ? bot : listed)));
    return bot;
  }

  function editDraft(botId: string, patch: Partial<RoomBotPersona>) {
    store.setState((state) => ({ drafts: new Map(state.drafts).set(botId, { ...draftOf(state, botId), ...patch }) }));
  }

  function discardDraft(botId: string) {
    store.setState(({ drafts }) => ({ drafts: new Map([...drafts].filter(([id]) => id !== botId)) }));
  }

  async function run(
    marker: 'busy' | 'generating',
    botId: string,
    fallback: string,
    work: () => Promise<Notice | null>,
  ) {
    if (store.getState()[marker].includes(botId)) return false;
    store.setState((state) => ({ error: '', [marker]: [...state[marker], botId] }));
    try {
      const notice = await work();
      if (notice && !isDisposed) showNotice(notice.text, notice.tone);
      return true;
    } catch (failure) {
      if (isDisposed || isAbortError(failure)) return false;
      const error = failureText(failure, fallback);
      store.setState({ error });
      showNotice(error, 'error');
      // A refusal may mean that the list is out of date.
      if (failure instanceof ServerRefusal) void loadRoomBots();
      return false;
    } finally {
      store.setState((state) => ({ [marker]: state[marker].filter((id) => id !== botId) }));
    }
  }

  /** With the last bot that holds the room's secret goes the warning, so the secret must stop being the room's. */
  async function removeBot(botId: string): Promise<{ isKeyOwed: boolean }> {
    const isLastKeyHolder = () => !store.getState().bots.some(({ id, hasRoomKey }) => id !== botId && hasRoomKey);
    const remove = async () => {
      await client.deleteRoomBot(botId);
      return { reloaded: changeBots((bots) => bots.filter(({ id }) => id !== botId)) };
    };
    const rotate = () => session.rotateAfterRemoval(roomId, async () => undefined);
    if (isLastKeyHolder()) {
      try {
        return { isKeyOwed: !(await session.rotateAfterRemoval(roomId, remove)) };
      } catch (error) {
        // Perhaps only the answer was lost, and the next connect may be hours away. No bot gets a new key unasked,
        // so this is safe even if the deletion is still on its way.
        if (!isDefiniteRefusal(error) && !isAbortError(error)) void rotate();
        throw error;
      }
    }

    // The other holders may have been deleted in the same moment.
    await (await remove()).reloaded;
    return { isKeyOwed: isLastKeyHolder() && !(await rotate()) };
  }

  return {
    store,
    open: () => {
      viewers += 1;
      stopFollowing ??= followRoom();
      void loadRoomBots();
      return () => {
        viewers -= 1;
        if (viewers > 0) return;
        stopFollowing?.();
        stopFollowing = undefined;
      };
    },
    loadRoomBots,
    clearError: () => store.setState({ error: '' }),
    editDraft,
    discardDraft,

    generateCharacterCard: (botId) =>
      run('generating', botId, 'Не удалось собрать профиль', async () => {
        editDraft(botId, {});
        const { name, characterSource, traits } = draftOf(store.getState(), botId);
        const characterCard = await client.generateRoomBotCharacterProfile({ name, characterSource, notes: traits });
        // The form was saved or cancelled meanwhile.
        if (!store.getState().drafts.has(botId)) return null;
        // An empty answer must not wipe out what the person wrote.
        if (!characterCard.trim()) throw new Failure('Не удалось собрать профиль');
        editDraft(botId, { characterCard });
        return { text: 'Профиль персонажа собран!', tone: 'success' };
      }),

    submitNewRoomBot: () =>
      run('busy', NEW_BOT, 'Не удалось добавить бота', async () => {
        const bot = await client.createAndBindRoomBot(draftOf(store.getState(), NEW_BOT));
        // The event of the new member may have listed it already.
        void changeBots((bots) => [...bots.filter(({ id }) => id !== bot.id), bot]);
        discardDraft(NEW_BOT);
        return { text: `AI-бот «${bot.name}» добавлен в беседу!`, tone: 'success' };
      }),

    saveRoomBotEdit: ({ id }) =>
      run('busy', id, 'Не удалось обновить бота', async () => {
        const { name } = replaceBot(await client.updateRoomBot(id, cleanPersona(draftOf(store.getState(), id))));
        discardDraft(id);
        return { text: `Настройки бота «${name}» сохранены`, tone: 'success' };
      }),

    toggleRoomBotPause: (bot) =>
      run('busy', bot.id, 'Не удалось изменить статус бота', async () => {
        const { name, enabled } = replaceBot(await client.updateRoomBot(bot.id, { enabled: !bot.enabled }));
        return { text: `Бот «${name}» ${enabled ? 'снова активен' : 'поставлен на паузу'}`, tone: 'info' };
      }),

    giveRoomKeyToBot: (bot) =>
      run('busy', bot.id, 'Не удалось выдать ключ боту', async () => {
        const { name } = replaceBot(await client.bindExistingRoomBotKey(bot));
        return { text: `Ключ E2EE передан боту «${name}»`, tone: 'success' };
      }),

    clearRoomBotMemory: ({ id }) =>
      run('busy', id, 'Не удалось сбросить память', async () => {
        const { name } = replaceBot(await client.clearRoomBotMemory(id));
        return { text: `Память бота «${name}» очищена`, tone: 'info' };
      }),

    deleteRoomBot: ({ id, name }) =>
      run('busy', id, 'Не удалось удалить бота', async () => {
        const { isKeyOwed } = await removeBot(id);
        discardDraft(id);
        if (isKeyOwed) throw new Failure(ROTATION_OWED_TEXT);
        return { text: `Бот «${name}» удалён из группы`, tone: 'info' };
      }),

    dispose: () => {
      isDisposed = true;
    },
  };
}
