/*
 * Starts, reports and cancels imports of sticker packs. A start fetches the list of stickers while
 * the request waits, then hands it to an `ImportJob` and answers with that job's record, which
 * clients poll by id. `starting` and `jobs` together say whether a user is busy: the first covers
 * the fetch, the second everything after it. Closing the server ends both kinds.
 */
import type { FastifyRequest } from 'fastify';
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, clash, notFound } from '../base/refusal';
import { BotApi, PATIENCE } from './botApi';
import { ImportJob } from './importJob';
import { botForImport } from './importSettings';
import { readPackName, requireRoomForPack } from './packs';

const KEEP_ENDED_MS = 10 * 60 * 1000;
const MAX_KEPT_JOBS_PER_USER = 20;

type JobRequest = FastifyRequest<{ Params: { id: string } }>;

/** Packs from Telegram. Jobs live in memory: a restart ends them. */
export function stickerImports(server: Server): void {
  const { http, now } = server;
  let jobs: ImportJob[] = [];
  /** By user, while the list of stickers is fetched and there is no job yet. */
  const starting = new Map<string, AbortController>();

  // Every lookup first sweeps out the expired jobs of all users, so no timer is needed. Running
  // jobs have no `endedAt` and stay.
  function jobsOf(userId: string): ImportJob[] {
    jobs = jobs.filter(({ endedAt }) => endedAt === null || now() - endedAt < KEEP_ENDED_MS);
    return jobs.filter((job) => job.ownerId === userId);
  }

  function requireJob({ caller, params }: JobRequest): ImportJob {
    const job = jobsOf(caller.id).find(({ record }) => record.id === params.id);
    if (!job) throw notFound('Импорт не найден');
    return job;
  }

  http.post('/api/stickers/import/telegram', async ({ caller, body }) => {
    const fields = new Fields(body);
    const shortName = readShortName(fields);
    const customName = readPackName(fields, 'customName');
    const isPublic = fields.flag('isPublic');
    const attemptId = fields.text('attemptId', 100);
    const earlier = jobsOf(caller.id);
    // A repeated request with the same `attemptId` gets its existing job instead of a clash. An
    // empty id matches nothing.
    const started = earlier.find((job) => attemptId !== '' && job.attemptId === attemptId);
    if (started) return { job: started.record };
    const bot = botForImport(server, fields);
    // Nothing is awaited between this check and `starting.set`, so two overlapping requests can't
    // both pass.
    if (starting.has(caller.id) || earlier.some(({ endedAt }) => endedAt === null)) {
      throw clash('Импорт уже идёт. Дождитесь его окончания.');
    }
    requireRoomForPack(server, caller.id);

    const start = new AbortController();
    starting.set(caller.id, start);
    try {
      const set = await new BotApi(bot, PATIENCE.interactive, start.signal).getStickerSet(shortName);
      if (set.stickers.length === 0) throw badRequest('В этом стикерпаке нет стикеров');
      // The first that isn't empty wins: the caller's name, the set's own title, the short name.
      const title = customName || set.title.trim() || shortName;
      const order = { ownerId: caller.id, attemptId, title, isPublic, stickers: set.stickers };
      const job = new ImportJob(server, bot, order);
      // With 20 earlier jobs this is the oldest, and 20 remain after adding the new one. With
      // fewer it is undefined, and the filter keeps them all.
      const dropped = earlier.at(-MAX_KEPT_JOBS_PER_USER);
      jobs = [...jobs.filter((kept) => kept !== dropped), job];
      return { job: job.record };
    } finally {
      // Also after a failure, or the user would get a clash on every later attempt.
      starting.delete(caller.id);
    }
  });

  http.get('/api/stickers/import/jobs/:id', async (request: JobRequest) => ({ job: requireJob(request).record }));

  http.delete('/api/stickers/import/jobs/:id', async (request: JobRequest) => {
    const job = requireJob(request);
    // The cancelled job stays in the list, so its record can still be read until it expires.
    await job.cancel();
    return { job: job.record };
  });

  // The database closes next: no job may still be writing.
  http.addHook('onClose', async () => {
    for (const start of starting.values()) start.abort();
    await Promise.all(jobs.map((job) => job.cancel()));
  });
}

/** The last segment of a link, or a bare name. Strict, since it becomes part of an address. */
function readShortName(body: Fields): string {
  const [path = ''] = body.text('packInput', 500).trim().split(/[?#]/, 1);
  const name = path.split('/').findLast(Boolean) ?? '';
  if (!/^\w+$/.test(name)) throw badRequest('Укажите ссылку на стикерпак или его короткое имя');
  return name;
}
