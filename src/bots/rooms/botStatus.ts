/*
 * Turns a bot and the service state into one text with its tone. The first match wins, so the
 * order is the priority: a paused bot without a key reads as lacking the key.
 */
import type { RoomBot } from '../../../protocol/bots/roomBot';

/** Whether the server has an AI provider; pending until the list has loaded. */
export type ServiceState = 'pending' | 'configured' | 'notConfigured';

export interface BotStatus {
  text: string;
  tone: 'warning' | 'neutral' | 'positive';
}

export function describeBotStatus({ hasRoomKey, enabled }: RoomBot, service: ServiceState): BotStatus {
  if (!hasRoomKey) return { text: 'Нет E2EE-ключа', tone: 'warning' };
  if (service === 'notConfigured') return { text: 'Отключён на сервере', tone: 'neutral' };
  if (!enabled) return { text: 'На паузе', tone: 'neutral' };
  return service === 'configured' ? { text: 'Активен', tone: 'positive' } : { text: 'Проверка...', tone: 'neutral' };
}
