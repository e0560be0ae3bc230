import type { ReactNode } from 'react';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createServerAccess } from '../../../core/server/serverAccess';
import type { Environment } from '../../../core/session/environment';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { standInSession } from '../../../widgets/testing/standInSession';

/** A record to answer with, or a function that makes the whole response. */
type Answer = Record<string, unknown> | (() => Response | Promise<Response>);

export const SERVER_ORIGIN = 'https://qel.example';

export const refusal = (error?: string) => () => Response.json({ error }, { status: 500 });
export const noAnswer = () => Promise.reject(new TypeError('Failed to fetch'));

export const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

/** Shows a panel against a server that answers by what follows "/api/dev/SERVICE/". `answers` may change later. */
export async function renderPanel(panel: ReactNode, answers: Record<string, Answer>) {
  const requests: { path: string; body: unknown }[] = [];

  const fetch: typeof window.fetch = async (address, init) => {
    const path = String(address).replace(/^.*\/api\/dev\/[^/]+\//, '');
    requests.push({ path, body: init?.body && JSON.parse(String(init.body)) });
    const answer = answers[path] ?? refusal(`No answer for ${path}`);
    return typeof answer === 'function' ? answer() : Response.json(answer);
  };
  const storage = { getItem: () => null, setItem() {}, removeItem() {}, names: () => [] };
  const server = createServerAccess({ storage, fetch, homeUrl: SERVER_ORIGIN });
  const environment = { server } as Environment;
  const session = standInSession({}, { environment, registerAbility: () => () => undefined });
  await render(<SessionProvider session={session}>{panel}</SessionProvider>);

  /** The bodies of the requests to one path, oldest first. */
  const sent = (path: string) => requests.filter((request) => request.path === path).map(({ body }) => body);
  return { answers, sent };
}
