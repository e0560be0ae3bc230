import type { StoreApi } from 'zustand/vanilla';
import type { VoiceParticipant } from '../../../../protocol/calls';
import type { VoiceEngineState } from '../../../calls/session/callState';
import type { Session } from '../../../core/session/session';
import { findRoom, type SessionState } from '../../../core/session/sessionState';

/** What the loaded bot session takes over. */
interface SpeechReceiver {
  receiveSpeech(payload: unknown): void;
}

export function findBot(state: SessionState, roomId: string | null): VoiceParticipant | undefined {
  return roomId ? findRoom(state, roomId)?.voiceParticipants.find(({ isBot }) => isBot) : undefined;
}

/**
 * Loads the bot session as soon as the running call has a bot. A speech that arrives meanwhile, mostly the greeting,
 * is held and handed over. The returned function stops watching.
 */
export function loadWhenBotJoins(
  session: Session,
  call: StoreApi<VoiceEngineState>,
  load: () => Promise<SpeechReceiver>,
): () => void {
  let heldSpeech: unknown = null;
  let hadBot = false;
  let isLoading = false;

  async function start(): Promise<void> {
    if (isLoading) return;
    isLoading = true;
    try {
      const botSession = await load();
      if (heldSpeech) botSession.receiveSpeech(heldSpeech);
      stop();
    } catch {
      // The next speech tries again.
      isLoading = false;
      session.environment.showError('Не удалось загрузить голосового бота. Проверьте подключение к интернету.');
    }
  }

  function check(): void {
    const hasBot = findBot(session.store.getState(), call.getState().roomId) !== undefined;
    if (hasBot && !hadBot) void start();
    hadBot = hasBot;
  }

  const holdSpeech = (payload: unknown) => {
    heldSpeech = payload;
    void start();
  };
  const dropSpeech = () => {
    heldSpeech = null;
  };
  const subscriptions = [
    session.store.subscribe(check),
    call.subscribe(check),
    session.registerAbility({
      onChannel: (channel) => {
        channel.on('voice-bot:speech', holdSpeech).on('voice-bot:stop', dropSpeech);
        return () => void channel.off('voice-bot:speech', holdSpeech).off('voice-bot:stop', dropSpeech);
      },
    }),
  ];

  function stop(): void {
    dropSpeech();
    for (const unsubscribe of subscriptions.splice(0)) unsubscribe();
  }

  check();
  return stop;
}
