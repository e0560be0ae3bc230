/*
 * Lives many histories in parallel processes and prints those that fail. The same module plays
 * both parts: started by hand it reads the options, forks workers and hands out seeds one by one;
 * started as a worker it lives each seed it is sent and answers with a report. Each report brings
 * its worker the next seed, until none is left.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { describeHistory, type History, inventHistory } from './history';
import { live } from './life';
import { shorten } from './shorten';

const USAGE = `npm run simulate -- [options]
  --seeds N    lives this many histories (100)
  --first N    begins with this seed (1)
  --seed N     lives one history, as often as --times says
  --times N    (1)
  --workers N  processes at once (one for each core)`;

/** Shortening takes long, and one fault often makes many histories fail. */
const SHORTENED = 3;
/** What failed once by chance gets more than one try to fail again. */
const TRIES = 3;

interface Task {
  seed: number;
  shortens: boolean;
}

interface Report {
  seed: number;
  steps: number;
  problem?: string;
  history?: string;
}

async function liveSeed({ seed, shortens }: Task): Promise<Report> {
  const { lived, problem } = await live(inventHistory(seed));
  const steps = lived.flat().length;
  if (!problem) return { seed, steps };
  // Shortening starts from the steps that were possible, not from all that were invented.
  const history = shortens ? await shorten(lived, failsAgain) : lived;
  // A broken expectation explains itself in its message; for any other error the stack is needed
  // to find the place.
  const isOurs = problem.name === 'Problem';
  return { seed, steps, problem: isOurs ? problem.message : `${problem.stack}`, history: describeHistory(history) };
}

async function failsAgain(history: History): Promise<boolean> {
  for (let tries = 0; tries < TRIES; tries += 1) {
    // Waits 2 seconds instead of 20, because a history that fails uses up its patience on each
    // try.
    if ((await live(history, { patienceMs: 2000 })).problem) return true;
  }
  return false;
}

function liveAll(seeds: number[], workers: number): void {
  const started = Date.now();
  const waiting = [...seeds];
  const reports: Report[] = [];
  const failures = () => reports.filter(({ problem }) => problem);

  const next = (worker: ChildProcess) => {
    const seed = waiting.shift();
    // Counts the failures reported so far. With eight workers the first eight tasks may all
    // shorten, since none has reported yet.
    if (seed !== undefined) worker.send({ seed, shortens: failures().length < SHORTENED } satisfies Task);
    else worker.disconnect();
  };
  const hear = (worker: ChildProcess, report: Report) => {
    reports.push(report);
    if (report.problem) console.log(`\n✗ Seed ${report.seed}: ${report.problem}\n${report.history}\n`);
    next(worker);
    if (reports.length % 100 === 0) console.log(`${reports.length} of ${seeds.length}`);
    if (reports.length < seeds.length) return;
    const steps = reports.reduce((sum, one) => sum + one.steps, 0);
    const seconds = Math.round((Date.now() - started) / 1000);
    console.log(`${seeds.length} histories with ${steps} steps in ${seconds} s: ${failures().length} failed`);
    if (failures().length > 0) process.exitCode = 1;
  };
  // With fewer seeds than workers, the surplus ones are not started.
  for (let index = 0; index < Math.min(workers, seeds.length); index += 1) {
    const worker = fork(fileURLToPath(import.meta.url));
    worker.on('message', (report: Report) => hear(worker, report));
    worker.on('exit', (code) => {
      if (code) process.exitCode = code;
    });
    next(worker);
  }
}

// Exists only in a process that was forked with a message channel, which is how a worker knows its
// part.
if (process.send) {
  // Of broken connections, which belong to life here.
  console.warn = () => undefined;
  process.on('message', async (task: Task) => process.send?.(await liveSeed(task)));
} else {
  const number = { type: 'string' } as const;
  const options = {
    seeds: number,
    first: number,
    seed: number,
    times: number,
    workers: number,
    help: { type: 'boolean' },
  } as const;
  const { values } = parseArgs({ options });
  // Without options seeds 1 to 100 are lived; "--seed 7 --times 20" lives seed 7 twenty times.
  // Values given by hand are strings, so "--seed 0" counts as given too.
  const { seeds = 100, first = 1, seed, times = 1, workers = availableParallelism() } = values;
  if (values.help) console.log(USAGE);
  else if (seed) liveAll(Array(Number(times)).fill(Number(seed)), Number(workers));
  else
    liveAll(
      Array.from({ length: Number(seeds) }, (_, index) => Number(first) + index),
      Number(workers),
    );
}
