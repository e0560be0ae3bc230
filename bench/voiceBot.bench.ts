/*
 * Measures how soon a voice bot's answers sound after a phrase, against the bare requests and
 * playback, and then how much its listening slows down typing. Hooks in the page note the times of
 * the answers, while this process repeats the provider's requests after each one. The hooks must
 * be in place before the voice channel is joined, and the answers are measured before the provider
 * stops recognising speech. Servers and the folder are cleared away even after a failure.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { joinVoiceChannel, messageField, openChat } from '../e2e/testing/compact';
import { INSTANT } from '../e2e/testing/line/line';
import { writePhraseWithPause } from '../e2e/testing/listening';
import { button } from '../e2e/testing/page';
import { openTown, PASSWORD, signIn } from '../e2e/testing/people';
import { register } from '../e2e/testing/session/person';
import { AI_KEY, startFakeAiProvider } from '../server/testing/fakeAiProvider';
import { administrationOf } from '../src/settings/developer/administration';
import { measureTyping } from './measureTyping';
import { report } from './page';

const ANSWERS = 9;
const TYPING_ROUNDS = 6;
/** Long enough for the silence that ends a phrase, the answer and its echo guard. */
const PAUSE_SECONDS = 4;

/** In the page: the milliseconds that each answer took to sound. */
declare const delays: number[];

/** A phrase's silence ends with the block of sound during which the phrase is packed for sending. */
function watchAnswers(page: Page): Promise<void> {
  return page.evaluate(() => {
    Object.assign(window, { delays: [] });
    let blockAt = 0;
    let silenceEndedAt = 0;
    // The original method is kept and called on the same context, so the page gets its usual
    // processor with one more listener.
    const { createScriptProcessor } = BaseAudioContext.prototype;
    BaseAudioContext.prototype.createScriptProcessor = function (...sizes) {
      const processor = createScriptProcessor.apply(this, sizes);
      processor.addEventListener('audioprocess', () => {
        blockAt = performance.now();
      });
      return processor;
    };
    // `field` is the whole list of arguments, so its first entry is the field's name. The time
    // stored is that of the last block of sound and not of this call, so that the packing in
    // between counts towards the answer's delay.
    FormData.prototype.append = new Proxy(FormData.prototype.append, {
      apply(append, form, field) {
        if (field[0] === 'audio') silenceEndedAt = blockAt;
        return Reflect.apply(append, form, field);
      },
    });
    const { play } = HTMLMediaElement.prototype;
    // The clock is read after the original `play` has resolved, when playback has begun. Only
    // sounds from a blob count, and only after a phrase was sent; the reset to 0 keeps a second
    // sound from counting for the same phrase.
    HTMLMediaElement.prototype.play = async function () {
      await play.call(this);
      if (!silenceEndedAt || !this.src.startsWith('blob:')) return;
      delays.push(performance.now() - silenceEndedAt);
      silenceEndedAt = 0;
    };
  });
}

const folder = mkdtempSync(join(tmpdir(), 'qel-voice-bot-'));
const phrase = join(folder, 'phrase.wav');
writePhraseWithPause(phrase, PAUSE_SECONDS);
const [town, provider] = await Promise.all([
  openTown({ devCode: 'code', line: INSTANT }),
  startFakeAiProvider({ clipSeconds: 0.3 }),
]);
/**
 * Gives the bare measurement one empty round trip from the page. Without the header the page's
 * `fetch` would reject, as this server has another origin.
 */
const bareServer = createServer((_, answer) => answer.setHeader('Access-Control-Allow-Origin', '*').end());
// No port is given, so the system picks one, and `address()` knows it only once the server
// listens.
await once(bareServer.listen(0, 'localhost'), 'listening');

/** The three requests that the server made last, once more. */
async function callProvider(): Promise<{ duration: number; clip: number[] }> {
  const post = async (path: string, body: FormData | string) => {
    const headers = { Authorization: `Bearer ${AI_KEY}` };
    const response = await fetch(provider.url + path, { method: 'POST', headers, body });
    if (!response.ok) throw new Error(`${path} answered ${response.status}`);
    return response.arrayBuffer();
  };
  const form = new FormData();
  // Sends the recording that the provider received last, so both sides transcribe the same sound.
  form.append('file', new Blob([new Uint8Array(provider.asked('transcription').at(-1)?.file?.bytes ?? [])]));

  // The form is ready by now, so the time covers the three requests, made one after another, and
  // little else.
  const start = performance.now();
  await post('/audio/transcriptions', form);
  await post('/chat/completions', JSON.stringify(provider.asked('chat').at(-1)?.body));
  const clip = await post('/audio/speech', JSON.stringify(provider.asked('speech').at(-1)?.body));
  // The clip becomes a plain array of numbers because `page.evaluate` passes its arguments to the
  // page as serialised data.
  return { duration: performance.now() - start, clip: [...new Uint8Array(clip)] };
}

function fetchAndPlay(page: Page, clip: number[]): Promise<number> {
  const url = `http://localhost:${(bareServer.address() as AddressInfo).port}`;
  return page.evaluate(
    async ([address, bytes]) => {
      const sound = new Blob([Uint8Array.from(bytes)], { type: 'audio/wav' });
      // Starts after the Blob is built, so handing the bytes over to the page costs the bare side
      // nothing.
      const start = performance.now();
      await fetch(address);
      const element = new Audio(URL.createObjectURL(sound));
      await element.play();
      const duration = performance.now() - start;
      element.pause();
      URL.revokeObjectURL(element.src);
      return duration;
    },
    [url, clip] as const,
  );
}

/**
 * An even count takes the upper of the two middle values: of six times the fourth smallest, of
 * nine the fifth. An empty list gives NaN.
 */
const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN;

try {
  const host = await register(town.server, 'anna', { password: PASSWORD });
  await host.session.createRoom('Поход', 'text', []);
  await host.session.createRoom('Мастерская', 'voice', []);
  const roomId = (await host.findsRoom('Мастерская')).id;
  await administrationOf(host.session).activateDev('code');
  await host.device.environment.server.apiFetch('/api/dev/ai-bot/config', provider.settings);
  host.close();

  const page = await town.speakingPhone(phrase);
  // Functions given to `page.evaluate` arrive as source text, which may call a `__name` helper
  // that the page lacks. This one returns the function unchanged, and being a string it needs no
  // helper itself.
  await page.evaluate(`globalThis.__name = (named) => named`);
  await signIn(page, 'anna');
  // Comes after signing in, as loading a page anew would drop the hooks, and before joining, so
  // that they catch the processors created for the call.
  await watchAnswers(page);
  await joinVoiceChannel(page, 'Мастерская');
  const askBotTo = async (action: 'join' | 'leave') => {
    const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: '{"greet":false}' };
    const status = await page.evaluate(async ([path, init]) => (await fetch(path, init)).status, [
      `/api/voice-bot/${roomId}/${action}`,
      request,
    ] as const);
    if (status !== 200) throw new Error(`The bot's "${action}" answered ${status}`);
  };

  await askBotTo('join');
  const bareTimes: number[] = [];
  for (let answer = 1; answer <= ANSWERS; answer += 1) {
    // Waits for the answer of this number, so that bare runs alternate with the bot's answers and
    // both meet the same conditions of the machine.
    await page.waitForFunction((count) => delays.length >= count, answer, { polling: 500, timeout: 60_000 });
    // The bot's own clip is over by then, and the next phrase is not yet sent.
    await page.waitForTimeout(1000);
    const { duration, clip } = await callProvider();
    // One bare time is the three provider requests plus the page's round trip and start of
    // playback: 20 ms and 15 ms count as 35.
    bareTimes.push(duration + (await fetchAndPlay(page, clip)));
  }
  const [own, bare] = [median(await page.evaluate(() => delays)), median(bareTimes)];
  console.log(`  an answer sounds after ${own.toFixed(1)} ms, the bare steps take ${bare.toFixed(1)} ms`);
  report("from the end of a phrase's silence to the answer's first sound, against the bare steps", own / bare, {
    atMost: 3,
  });

  // It recognises nothing from here on, so it only listens.
  provider.heard = '';
  await button(page, 'Свернуть звонок').tap();
  await openChat(page, 'Поход');
  const times = { bot: [] as number[], noBot: [] as number[] };
  // Each round types without the bot first and with it afterwards, so a gradual change in the
  // machine's speed touches both lists.
  for (let round = 0; round < TYPING_ROUNDS; round += 1) {
    await askBotTo('leave');
    await page.waitForTimeout(1000); // the listener is being closed
    times.noBot.push(await measureTyping(messageField(page)));

    // A phrase that arrives proves that the page listens.
    await Promise.all([page.waitForResponse(/\/utterance$/, { timeout: 60_000 }), askBotTo('join')]);
    times.bot.push(await measureTyping(messageField(page)));
  }
  report('typing in a call with a listening bot, against without', median(times.bot) / median(times.noBot), {
    atMost: 1.2,
  });
} finally {
  // `close` alone would wait for connections that are kept alive, so they are ended as well.
  bareServer.close().closeAllConnections();
  await Promise.all([town.close(), provider.close()]);
  rmSync(folder, { recursive: true, force: true });
}
