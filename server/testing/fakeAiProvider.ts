import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { type AiSettingsChange, STARTING_AI_SETTINGS } from '../../protocol/bots/aiSettings';
import { SAMPLE_RATE, wavHeader } from '../media/party/demoTrack';

export const AI_KEY = 'sk-secret-of-the-test-provider';

type Service = 'chat' | 'transcription' | 'speech';

const SERVICES: Record<string, Service> = {
  '/v1/chat/completions': 'chat',
  '/v1/audio/transcriptions': 'transcription',
  '/v1/audio/speech': 'speech',
};

export interface AiRequest {
  service: Service;
  key: string;
  /** The JSON, or the text fields of the form. */
  body: Record<string, unknown>;
  /** All messages of a chat request, or the text to speak. */
  text: string;
  file?: { name: string; bytes: Buffer };
}

/** A test may change all of this at any time. */
export interface AiBehaviour {
  answer: string | ((request: AiRequest) => string);
  /** What it recognises in any sound. */
  heard: string;
  /** The length of the tone that it "speaks". */
  clipSeconds: number;
  /** "down" cuts the connection. "refusing" repeats key and request in its error text, as some providers do. */
  failure: 'down' | 'nonsense' | 'refusing' | 'limited' | null;
  /** What a "limited" answer says about the next try; null says nothing. */
  retryAfter: string | null;
  /** The one service that `failure` and `hold` concern; null for all. */
  only: Service | null;
}

/** A stand-in for an AI provider on loopback. A developer posts its `settings` to "/api/dev/ai-bot/config". */
export async function startFakeAiProvider(given: Partial<AiBehaviour> = {}) {
  const requests: AiRequest[] = [];
  let held: Promise<void> | undefined;

  const server = createServer((request, response) => {
    serve(request, response).catch(() => response.destroy());
  });

  async function serve(incoming: IncomingMessage, response: ServerResponse): Promise<unknown> {
    const service = SERVICES[incoming.url ?? ''];
    if (!service) return refuse(response, 404, 'Unknown request URL');
    const request = await readRequest(service, incoming);
    requests.push(request);
    if (request.key !== AI_KEY) return refuse(response, 401, `Incorrect API key provided: ${request.key}`);

    const isConcerned = !provider.only || provider.only === service;
    if (isConcerned) await held;
    const failure = isConcerned && provider.failure;
    if (failure === 'down') return response.destroy();
    if (failure === 'nonsense') return response.writeHead(200, { 'content-type': 'text/html' }).end('<html>Hello');
    if (failure === 'refusing')
      return refuse(response, 400, `Rejected for ${request.key}: ${request.text.slice(-100)}`);
    if (failure === 'limited') {
      if (provider.retryAfter !== null) response.setHeader('retry-after', provider.retryAfter);
      return refuse(response, 429, 'Rate limit reached');
    }

    if (service === 'transcription') return sendJson(response, 200, { text: provider.heard });
    if (service === 'speech') return response.setHeader('content-type', 'audio/wav').end(tone(provider.clipSeconds));
    const content = typeof provider.answer === 'string' ? provider.answer : provider.answer(request);
    return sendJson(response, 200, { choices: [{ index: 0, message: { role: 'assistant', content } }] });
  }

  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`;
  const settings: AiSettingsChange = { ...STARTING_AI_SETTINGS, baseUrl: url, apiKey: AI_KEY, ttsProvider: 'openai' };
  const behaviour: AiBehaviour = {
    answer: 'Привет! Я на связи.',
    heard: 'Как дела?',
    clipSeconds: 1,
    failure: null,
    retryAfter: null,
    only: null,
    ...given,
  };
  const provider = {
    ...behaviour,
    url,
    settings,
    /** What it was asked, oldest first. */
    asked: (service: Service) => requests.filter((request) => request.service === service),
    /** Makes it slow: answers wait until the returned function is called. */
    hold(): () => void {
      let release = () => {};
      held = new Promise((resolve) => {
        release = resolve;
      });
      return release;
    },
    async close(): Promise<void> {
      server.close().closeAllConnections();
      await once(server, 'close');
    },
  };
  return provider;
}

export type FakeAiProvider = Awaited<ReturnType<typeof startFakeAiProvider>>;

async function readRequest(service: Service, incoming: IncomingMessage): Promise<AiRequest> {
  const key = incoming.headers.authorization?.replace('Bearer ', '') ?? '';
  const headers = { 'content-type': incoming.headers['content-type'] ?? '' };
  const content = new Response(new Uint8Array(await buffer(incoming)), { headers });
  if (service === 'transcription') {
    const { file, ...body } = Object.fromEntries(await content.formData());
    const sound = file as File;
    return { service, key, body, text: '', file: { name: sound.name, bytes: Buffer.from(await sound.arrayBuffer()) } };
  }
  const body = await content.json();
  const text = body.input ?? body.messages.map((message: { content: string }) => message.content).join('\n');
  return { service, key, body, text };
}

function tone(seconds: number): Buffer {
  const samples = Int16Array.from(
    { length: Math.round(seconds * SAMPLE_RATE) },
    (_, index) => 8000 * Math.sin((2 * Math.PI * 440 * index) / SAMPLE_RATE),
  );
  return Buffer.concat([wavHeader(samples.byteLength), Buffer.from(samples.buffer)]);
}

function refuse(response: ServerResponse, status: number, message: string): void {
  sendJson(response, status, { error: { message, type: 'invalid_request_error' } });
}

function sendJson(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
}
