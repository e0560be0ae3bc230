import type { Initiative } from '../../../protocol/bots/roomBot';
import { deriveGroupRoomKey } from '../../../protocol/crypto/derive';
import { encryptString } from '../../../protocol/crypto/texts';
import type { WireMessage } from '../../../protocol/records';
import { readRecord, readText } from '../../../protocol/untrusted';
import type { Server } from '../../base/context';
import { Fields } from '../../base/fields';
import { runGuarded } from '../../base/guarded';
import { sendMessage } from '../../messages/messages';
import { announceTyping } from '../../messages/typing';
import { type DialogueLine, oneLine, shorten, withoutSignature, withoutStress } from '../dialogue';
import { mentions } from '../mentions';
import { ParallelLimit } from '../parallelLimit';
import { type AiProvider, logUnexpected } from '../provider/aiProvider';
import { type BotRow, botsOfRoom, findBot, isActive, roomSecretOf } from './botRecords';
import { forgetMessage, recall, remember } from './memory';
import { answerPrompt, topicPrompt } from './persona';
import { readMessage } from './readMessage';

const UNASKED_SHARE = { low: 0.03, normal: 0.1, high: 0.25 } satisfies Record<Initiative, number>;
const UNASKED_PAUSE_MS = 60_000;
/** Clients end a typing indicator that isn't renewed. */
const TYPING_RENEWAL_MS = 3000;
const MESSAGES_PER_TOPIC = 10;
const MAX_PENDING = 5;
const MAX_PARALLEL_VOICE_NOTES = 3;

/** In characters. What is recalled has to fit the small per-minute limits of free plans. */
const LENGTHS = { answer: 2000, topic: 80, recalledForAnswer: 10_000, recalledForTopic: 4000 };

/** A bot as it was when it read a message, with the key that opened it. */
interface Reader {
  bot: BotRow;
  roomKey: CryptoKey;
}

/** A reason to answer. `line` is the message that addressed the bot; it has none when it speaks up unasked. */
interface Cue extends Reader {
  senderId: string;
  line?: DialogueLine;
}

/** How room bots take part: they read new messages, remember them and answer some. */
export class BotConversation {
  /** For each bot that is answering, the cues that have come meanwhile. */
  readonly #pending = new Map<string, Cue[]>();
  readonly #voiceNotesBySender = new ParallelLimit(MAX_PARALLEL_VOICE_NOTES);

  constructor(
    private readonly server: Server,
    private readonly ai: AiProvider,
  ) {}

  async receive(message: WireMessage): Promise<void> {
    if (message.type !== 'text' && message.type !== 'voice') return;
    const read = await this.#read(botsOfRoom(this.server, message.roomId), message);
    if (!read) return;
    for (const bot of read.bots) {
      const line = this.#current(bot) && remember(this.server, bot.id, message, read.text);
      if (!line) continue;
      const cue = { bot, roomKey: read.roomKey, senderId: message.senderId };
      this.#followTopic(cue).catch(logUnexpected);
      if (message.senderIsBot) continue;
      if (this.#isAddressed(bot, message, read.text)) this.#queue({ ...cue, line });
      else if (this.#speaksUp(bot)) this.#queue(cue);
    }
  }

  /** The earlier text is forgotten, also by a bot that can't read the new one. */
  async receiveEdit(message: WireMessage): Promise<void> {
    const knowing = botsOfRoom(this.server, message.roomId).filter((bot) =>
      forgetMessage(this.server, bot.id, message.id),
    );
    const read = await this.#read(knowing, message);
    if (!read) return;
    for (const bot of read.bots) if (this.#current(bot)) remember(this.server, bot.id, message, read.text);
  }

  /** Once for all bots of a room, since recognising a voice note costs money. Null when none of them can read it. */
  async #read(candidates: BotRow[], message: WireMessage) {
    const bots = candidates.filter((bot) => isActive(this.server, bot));
    const secret = bots[0] && roomSecretOf(this.server, bots[0]);
    if (!secret || !this.ai.settings().isConfigured) return null;
    const roomKey = await deriveGroupRoomKey(secret);
    const read = () => readMessage(this.server, this.ai, roomKey, message);
    const text = await (message.type === 'voice' ? this.#voiceNotesBySender.run(message.senderId, read) : read());
    return text ? { bots, roomKey, text } : null;
  }

  /** The bot as it is now; none once it was deleted, paused or made to forget, or the room's key has changed. */
  #current(earlier: BotRow): BotRow | undefined {
    const bot = this.ai.isClosed ? undefined : findBot(this.server, earlier.id);
    return bot?.generation === earlier.generation && bot.keyEpoch === earlier.keyEpoch ? bot : undefined;
  }

  #isAddressed(bot: BotRow, message: WireMessage, text: string): boolean {
    if (mentions(text, bot.name) || mentions(text, `@${bot.username}`)) return true;
    const quotedId = readText(readRecord(message.replyTo)?.id);
    return Boolean(this.server.database.get('SELECT 1 FROM messages WHERE id = ? AND senderId = ?', quotedId, bot.id));
  }

  #speaksUp({ id, initiative }: BotRow): boolean {
    const { settings, now } = this.server;
    const isRested = now() - (findBot(this.server, id)?.lastAnswerAt ?? 0) >= UNASKED_PAUSE_MS;
    return isRested && (settings.random ?? Math.random)() < UNASKED_SHARE[initiative];
  }

  /** One answer at a time. What comes meanwhile is answered together afterwards. */
  #queue(cue: Cue): void {
    const pending = this.#pending.get(cue.bot.id);
    if (pending) this.#pending.set(cue.bot.id, [...pending, cue].slice(-MAX_PENDING));
    else this.#answerInTurn(cue).catch(logUnexpected);
  }

  async #answerInTurn(first: Cue): Promise<void> {
    const { id } = first.bot;
    try {
      for (let cues = [first]; cues.length > 0; cues = this.#pending.get(id) ?? []) {
        this.#pending.set(id, []);
        await this.#answer(cues.filter((cue) => this.#current(cue.bot))).catch(logUnexpected);
      }
    } finally {
      this.#pending.delete(id);
    }
  }

  async #answer(cues: Cue[]): Promise<void> {
    const { server } = this;
    const [cue] = cues;
    const bot = cue && this.#current(cue.bot);
    if (!bot) return;
    server.database.run('UPDATE roomBots SET lastAnswerAt = ? WHERE id = ?', server.now(), bot.id);
    const addressed = cues.flatMap(({ line }) => line ?? []);
    const prompt = answerPrompt(bot, recall(server, bot.id, LENGTHS.recalledForAnswer), addressed);
    const askers = cues.map(({ senderId }) => senderId);
    const answer = await this.#whileTyping(bot, (signal) => this.ai.chat(askers, prompt, signal));
    const plain = shorten(withoutSignature(withoutStress(answer), bot.name), LENGTHS.answer);
    const text = await encryptString(cue.roomKey, plain);
    if (!this.#current(bot)) return;
    const message = { roomId: bot.roomId, type: 'text', text, keyEpoch: bot.keyEpoch };
    // At once: its next answer may begin before it has read this one like any other message.
    remember(server, bot.id, sendMessage(server, { id: bot.id, session: '' }, new Fields(message)), plain);
  }

  /** Cancels the work when its answer is no longer wanted. */
  async #whileTyping(bot: BotRow, work: (signal: AbortSignal) => Promise<string>): Promise<string> {
    const cancel = new AbortController();
    const renew = () => (this.#current(bot) ? announceTyping(this.server, bot.roomId, bot.id, true) : cancel.abort());
    renew();
    const timer = setInterval(() => runGuarded('room bot', renew), TYPING_RENEWAL_MS);
    try {
      return await work(cancel.signal);
    } finally {
      clearInterval(timer);
      if (!this.ai.isClosed) announceTyping(this.server, bot.roomId, bot.id, false);
    }
  }

  async #followTopic({ bot, senderId }: Cue): Promise<void> {
    const { database, vault } = this.server;
    database.run(
      `UPDATE roomBots SET messagesSinceTopic = (messagesSinceTopic + 1) % ${MESSAGES_PER_TOPIC} WHERE id = ?`,
      bot.id,
    );
    if (this.#current(bot)?.messagesSinceTopic !== 0) return;
    const lines = recall(this.server, bot.id, LENGTHS.recalledForTopic);
    const topic = await this.ai.summarise([senderId], topicPrompt(lines));
    if (!this.#current(bot)) return;
    database.run(
      'UPDATE roomBots SET sealedTopic = ? WHERE id = ?',
      vault.seal(shorten(oneLine(topic), LENGTHS.topic)),
      bot.id,
    );
  }
}
