/*
 * Receives the party's chat lines and sends the user's own. Sending adds nothing to the chat
 * itself: the line shows once it arrives through `receiveChatLine`, and that arrival also tells a
 * lost acknowledgement from a lost message.
 */
import { normalizePartyChatMessage } from '../../../protocol/media/normalizeParty';
import { MAX_PARTY_CHAT_LINES } from '../../../protocol/media/party';
import { readRecord, readText } from '../../../protocol/untrusted';
import type { PartyContext } from './partyContext';

const NOT_SENT = 'Не удалось отправить сообщение';

export function receiveChatLine({ store }: PartyContext, payload: unknown): void {
  const { partyId, message } = readRecord(payload) ?? {};
  const { party, chat, isCompactLayout, hasNewChat } = store.getState();
  const line = normalizePartyChatMessage(message);
  if (!line || !party || party.id !== partyId || chat.some(({ id }) => id === line.id)) return;
  store.setState({ chat: [...chat, line].slice(-MAX_PARTY_CHAT_LINES), hasNewChat: hasNewChat || isCompactLayout });
}

export async function sendPartyChat({ store, channel, showError }: PartyContext): Promise<void> {
  const { party, chat: chatBefore, chatText, userId } = store.getState();
  const text = chatText.trim();
  if (!party || !text) return;
  store.setState({ chatText: '' });
  const answer = await channel.request('wp:chat:send', { text });

  const now = store.getState();
  if (now.party?.id !== party.id) return;
  // Only the acknowledgement may have been lost.
  const hasArrived = () =>
    now.chat.some(
      (line) => line.senderId === userId && line.text === text && !chatBefore.some(({ id }) => id === line.id),
    );
  // After silence the answer is null, and the line counts as sent if it has come in since: same
  // sender, same text, an id that wasn't there before.
  if (answer ? answer.ok !== false : hasArrived()) return;
  // A failed `hi`, with `you` typed meanwhile, gives `hi you`.
  store.setState({ chatText: `${text} ${now.chatText}`.trim() });
  showError(readText(answer?.error) || NOT_SENT);
}
