import { setMaxListeners } from 'node:events';
import type { AiTestResult } from '../../../protocol/bots/aiSettings';
import { readList, readRecord, readText } from '../../../protocol/untrusted';
import { Allowance } from '../../base/allowance';
import type { Server } from '../../base/context';
import { Refusal } from '../../base/refusal';
import { mediaTypeOfStream } from '../../media/mediaType';
import { oneLine, shorten } from '../dialogue';
import { ProviderFailure, type ProviderRequest, post, unreadableAnswer } from './providerRequest';
import { type ProviderSettings, readProviderSettings } from './providerSettings';
import { isSpeech } from './sound';

const USUAL = { timeoutMs: 30_000, retriesAtLimit: true };
/** Clients speak the text themselves meanwhile. */
const SPEECH = { timeoutMs: 30_000, retriesAtLimit: false };
/** The developer waits for it, and wants to read the reason. */
const TEST = { timeoutMs: 20_000, retriesAtLimit: false };
/** Each costs the developer money. Somebody who talks to a bot for hours makes one in three seconds. */
const REQUESTS_PER_SECOND = 0.5;
const REQUESTS_IN_A_ROW = 600;
const MAX_QUOTE_LENGTH = 200;
/** Several times what any caller keeps. Working through megabytes would hold up the whole server. */
const MAX_TEXT_LENGTH = 10_000;
/** So many characters of a key in a row count as the key: providers quote parts of it. */
const KEY_PART_LENGTH = 8;

export interface ChatMessage {
  role: 'system' | 'user';
  content: string;
}

export interface Clip {
  bytes: Buffer;
  type: string;
}

/**
 * Any provider with the common chat, transcription and speech calls. Its operations fail with a `Refusal`. `askers` are the
 * people for whom it is asked: the request counts for one of them.
 */
export class AiProvider {
  /** Until the next success. Only `test` puts the provider's own words here: they may quote the request. */
  lastError: string | undefined;
  readonly #server: Server;
  readonly #shutdown = new AbortController();
  readonly #requests = new Allowance(REQUESTS_PER_SECOND, REQUESTS_IN_A_ROW);

  constructor(server: Server) {
    this.#server = server;
    setMaxListeners(0, this.#shutdown.signal);
    server.http.addHook('onClose', async () => this.#shutdown.abort());
  }

  /** The server has stopped, and its database is gone. */
  get isClosed(): boolean {
    return this.#shutdown.signal.aborted;
  }

  settings(): ProviderSettings {
    return readProviderSettings(this.#server);
  }

  requireConfigured(): ProviderSettings {
    const settings = this.settings();
    if (!settings.isConfigured) throw new Refusal(503, 'AI-сервис не настроен на сервере');
    return settings;
  }

  async chat(askers: string[], messages: ChatMessage[], signal?: AbortSignal): Promise<string> {
    return this.#complete(askers, this.requireConfigured().values.chatModel, messages, USUAL, signal);
  }

  /** With the cheaper model, where one is set. */
  async summarise(askers: string[], messages: ChatMessage[]): Promise<string> {
    const { summaryModel, chatModel } = this.requireConfigured().values;
    return this.#complete(askers, summaryModel || chatModel, messages, USUAL);
  }

  /** "" when nothing was said. */
  async transcribe(askers: string[], sound: File): Promise<string> {
    const { values, whisper, canTranscribe } = this.requireConfigured();
    if (!canTranscribe) throw new Refusal(503, 'Распознавание речи не настроено на сервере');
    const body = new FormData();
    body.set('file', sound);
    body.set('model', values.whisperModel);
    if (/whisper/i.test(values.whisperModel)) body.set('language', 'ru');
    return this.#ask(askers, { endpoint: whisper, path: '/audio/transcriptions', body, ...USUAL }, (bytes) => {
      const text = readRecord(bytes.toString())?.text;
      if (typeof text !== 'string') throw unreadableAnswer();
      const phrase = forMembers(text, whisper.key);
      return isSpeech(phrase) ? phrase : '';
    });
  }

  /** Null where clients have to speak the text themselves: without speech synthesis, and when it fails. */
  async speak(askers: string[], input: string, signal: AbortSignal): Promise<Clip | null> {
    const { values, tts, isConfigured, canSpeak } = this.settings();
    if (!isConfigured || !canSpeak) return null;
    const body = { model: values.ttsModel, voice: values.ttsVoice, input, response_format: 'mp3' };
    const request = { endpoint: tts, path: '/audio/speech', body, ...SPEECH };
    return this.#ask(askers, request, readClip, signal).catch(() => null);
  }

  async test(askers: string[]): Promise<AiTestResult> {
    const { values, chat } = this.requireConfigured();
    const question: ChatMessage = { role: 'user', content: 'Поздоровайся по-русски в двух-трёх словах.' };
    try {
      const answer = await this.#complete(askers, values.chatModel, [question], TEST);
      return { ok: true, chatModel: values.chatModel, sample: quote(answer, chat.key) };
    } catch (error) {
      if (!(error instanceof ProviderFailure)) throw error;
      this.lastError = [error.message, quote(error.providerText, chat.key)].filter(Boolean).join(': ');
      return { ok: false, error: this.lastError };
    }
  }

  /** No limit of tokens is sent: providers disagree on its name, and models that reason spend it before they speak. */
  #complete(
    askers: string[],
    model: string,
    messages: ChatMessage[],
    patience: Pick<ProviderRequest, 'timeoutMs' | 'retriesAtLimit'>,
    signal?: AbortSignal,
  ): Promise<string> {
    const endpoint = this.settings().chat;
    const request = { endpoint, path: '/chat/completions', body: { model, messages }, ...patience };
    return this.#ask(askers, request, (bytes) => readCompletion(bytes, endpoint.key), signal);
  }

  async #ask<Result>(
    askers: string[],
    request: ProviderRequest,
    read: (bytes: Buffer) => Result | Promise<Result>,
    signal?: AbortSignal,
  ): Promise<Result> {
    if (!askers.some((userId) => this.#requests.take(userId))) throw tooManyRequests();
    const timeoutMs = this.#server.settings.aiTimeoutMs ?? request.timeoutMs;
    const cancelled = [this.#shutdown.signal, ...(signal ? [signal] : [])];
    try {
      const result = await read(await post({ ...request, timeoutMs }, cancelled));
      this.lastError = undefined;
      return result;
    } catch (error) {
      if (error instanceof ProviderFailure && !signal?.aborted) this.lastError = error.message;
      throw error;
    }
  }
}

const tooManyRequests = () => new Refusal(429, 'Слишком много запросов к AI. Попробуйте через несколько минут.');

/** For work behind a request: the provider's failures stand in `lastError`, anything else is a fault of the server. */
export function logUnexpected(error: unknown): void {
  if (!(error instanceof Refusal)) console.error('bots:', error);
}

function readCompletion(bytes: Buffer, key: string): string {
  const [choice] = readList(readRecord(bytes.toString())?.choices);
  const content = readText(readRecord(readRecord(choice)?.message)?.content);
  const text = content.replace(/^\s*<think>.*?(?:<\/think>|$)/s, '').trim();
  if (!text) throw unreadableAnswer();
  return forMembers(text, key);
}

/** Some proxies pass their own errors off as the model's text. A very short key would match ordinary words. */
function forMembers(text: string, key: string): string {
  const start = text.trim().slice(0, MAX_TEXT_LENGTH);
  return key.length < KEY_PART_LENGTH ? start : withoutKey(start, key);
}

async function readClip(bytes: Buffer): Promise<Clip> {
  const type = await mediaTypeOfStream(bytes, '');
  if (!type) throw unreadableAnswer();
  return { bytes, type };
}

/** The start of a provider's text, for developers. */
function quote(text: string, key: string): string {
  return shorten(oneLine(withoutKey(text.slice(0, MAX_TEXT_LENGTH), key)), MAX_QUOTE_LENGTH);
}

/** Replaces the words that hold the key or a part of it. */
function withoutKey(text: string, key: string): string {
  const partCount = key ? Math.max(key.length - KEY_PART_LENGTH + 1, 1) : 0;
  const parts = Array.from({ length: partCount }, (_, start) => key.slice(start, start + KEY_PART_LENGTH));
  return text.replace(/\S+/g, (word) => (parts.some((part) => word.includes(part)) ? '…' : word));
}
