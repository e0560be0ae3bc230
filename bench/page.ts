import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { build, type Rolldown } from 'vite';
import { launchOptions } from '../scripts/browser.mjs';
import { buildConstants } from '../scripts/buildConstants.mjs';

const MIB = 1024 * 1024;

/** Runs what a module exports inside a real page. */
export interface BenchPage {
  run<Result>(exported: string, ...args: unknown[]): Promise<Result>;
  /** The same, with the most memory that the page itself held meanwhile, in MiB. */
  runWatched<Result>(exported: string, ...args: unknown[]): Promise<{ result: Result; peak: number }>;
}

export async function measureInPage(module: URL, measure: (page: BenchPage) => Promise<void>): Promise<void> {
  const { scripts, binaries, styles } = await bundle(fileURLToPath(module));
  const host = createServer(({ url = '' }, answer) => {
    if (binaries.has(url)) return void answer.end(binaries.get(url));
    const script = scripts.get(url);
    answer.setHeader('Content-Type', script ? 'text/javascript' : 'text/html; charset=utf-8');
    answer.end(script ?? `<!doctype html><title>Measurement</title><style>${styles}</style>`);
  });
  await new Promise<void>((resolve) => host.listen(0, 'localhost', resolve));
  // With a profile on disk, as people have it: a private window would keep every file in memory.
  const browser = await chromium.launchPersistentContext('', launchOptions());
  try {
    const page = await browser.newPage();
    await page.goto(`http://localhost:${(host.address() as AddressInfo).port}/`);
    const inspector = await browser.newCDPSession(page);

    /** As text: a function would arrive with the helpers of this side's compiler. */
    const run = <Result>(exported: string, ...args: unknown[]) =>
      page.evaluate<Result>(`import('/module.js').then((module) => module.${exported}(...${JSON.stringify(args)}))`);

    const heldMemory = async () => {
      const usage = (await inspector.send('Runtime.getHeapUsage')) as { usedSize: number; backingStorageSize?: number };
      return (usage.usedSize + (usage.backingStorageSize ?? 0)) / MIB;
    };

    await measure({
      run,
      async runWatched<Result>(exported: string, ...args: unknown[]) {
        let isDone = false;
        const running = run<Result>(exported, ...args).finally(() => {
          isDone = true;
        });
        let peak = 0;
        while (!isDone) peak = Math.max(peak, await heldMemory());
        return { result: await running, peak };
      },
    });
  } finally {
    await browser.close();
    host.close();
  }
}

/** One line for each figure, with what it should be. */
export function report(what: string, figure: number, aim: { atLeast: number } | { atMost: number }): void {
  const [isMet, words] =
    'atLeast' in aim
      ? [figure >= aim.atLeast, `at least ${aim.atLeast}`]
      : [figure <= aim.atMost, `at most ${aim.atMost}`];
  console.log(`${isMet ? '✓' : '✗'} ${what}: ${figure.toFixed(2)} (aim: ${words})`);
}

/** The module with everything it needs, its workers too: scripts and binary files by path, and all styles. */
async function bundle(entry: string) {
  const output = await build({
    configFile: false,
    logLevel: 'error',
    base: './',
    define: {
      'process.env.NODE_ENV': '"production"',
      ...buildConstants(),
    },
    build: {
      write: false,
      target: 'es2022',
      rolldownOptions: { input: entry, preserveEntrySignatures: 'strict', output: { entryFileNames: 'module.js' } },
    },
  });
  const files = (output as Rolldown.RolldownOutput).output.map((file) => ({
    path: `/${file.fileName}`,
    content: file.type === 'chunk' ? file.code : file.source,
  }));
  return {
    scripts: new Map(files.filter(({ path }) => path.endsWith('.js')).map(({ path, content }) => [path, content])),
    binaries: new Map(
      files.filter(({ path }) => /\.(wasm|onnx)$/.test(path)).map(({ path, content }) => [path, content]),
    ),
    styles: files.flatMap(({ path, content }) => (path.endsWith('.css') ? String(content) : [])).join(''),
  };
}
