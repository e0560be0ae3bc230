/*
 * Builds sticker packs and a session for component tests, with no network behind them. Requests
 * are answered from a table and stored values live in a map made anew for each session, so two
 * sessions share neither.
 */
import type { StickerPack } from '../../../protocol/stickers';
import type { Environment } from '../../core/session/environment';
import type { Session } from '../../core/session/session';
import { standInSession } from '../../widgets/testing/standInSession';

export const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAIAAAP8AAAAAACwAAAAAAQABAAACAkQBADs=';

/**
 * The given fields are spread last and win over the defaults, even over the stickers made from the
 * count.
 */
export function samplePack(id: string, count: number, fields: Partial<StickerPack> = {}): StickerPack {
  const sticker = { packId: id, imageUrl: PIXEL, mimeType: 'image/gif', emoji: '' };
  return {
    id,
    name: `Пак ${id}`,
    isPublic: false,
    isOwned: true,
    isSubscribed: false,
    ownerUsername: 'anna',
    ownerDisplayName: 'Анна',
    stickers: Array.from({ length: count }, (_, index) => ({ ...sticker, id: `${id}-${index}` })),
    ...fields,
  };
}

/** A session whose server answers "METHOD /path below /api/stickers" from this table, and 404 for anything else. */
export function sessionWithPacks(answers: Record<string, () => Response | Promise<Response>>): Session {
  const stored = new Map<string, string>();
  const server = {
    getAuthToken: () => 'token',
    resolveUrl: (url: string) => url,
    normalizeUrlInput: () => ({}),
    withinSession: (request: () => Promise<unknown>) => request(),
    // "GET /api/stickers/packs" is looked up as "GET /packs", so callers must pass a method. Each
    // request calls its answer again, since the body of a Response can be read only once.
    fetch: async (path: string, { method }: RequestInit) =>
      answers[`${method} ${path.replace('/api/stickers', '')}`]?.() ?? new Response('{}', { status: 404 }),
  };
  const storage = { getItem: (key: string) => stored.get(key) ?? null, setItem: stored.set.bind(stored) };
  const environment = { server, storage } as unknown as Environment;
  return standInSession({}, { environment, registerAbility: () => () => undefined });
}
