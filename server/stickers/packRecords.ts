/*
 * Reads packs, their stickers and subscriptions from the database and turns them into what clients
 * receive. The `require` functions throw a refusal instead of returning nothing, so callers can
 * use the result directly. `packFor` combines the other queries with the owner's account.
 */
import { DEFAULT_STICKER_LIMITS, type Sticker, type StickerPack } from '../../protocol/stickers';
import type { Caller, Server } from '../base/context';
import { forbidden, notFound } from '../base/refusal';
import { requireUser } from '../people/users';

export const LIMITS = DEFAULT_STICKER_LIMITS;

export interface PackRow {
  id: string;
  ownerId: string;
  name: string;
  isPublic: number;
}

export function requirePack({ database }: Server, id: string): PackRow {
  const pack = database.get<PackRow>('SELECT * FROM stickerPacks WHERE id = ?', id);
  if (!pack) throw notFound('Стикерпак не найден');
  return pack;
}

/**
 * A missing pack is refused as not found before ownership is compared.
 */
export function requireOwnPack(server: Server, id: string, caller: Caller): PackRow {
  const pack = requirePack(server, id);
  if (pack.ownerId !== caller.id) throw forbidden('Изменять стикерпак может только его автор');
  return pack;
}

/**
 * `rowid` follows the order of insertion, so a sticker added later comes last.
 */
export function stickersIn({ database }: Server, packId: string): Sticker[] {
  const sql = 'SELECT id, packId, imageUrl, mimeType, emoji FROM stickers WHERE packId = ? ORDER BY rowid';
  return database.all<Sticker>(sql, packId);
}

/**
 * Full means at the limit: with a limit of 120, the 120th sticker still fits and the next doesn't.
 */
export function isPackFull(server: Server, packId: string): boolean {
  return stickersIn(server, packId).length >= LIMITS.maxStickersPerPack;
}

export function isSubscribed({ database }: Server, packId: string, userId: string): boolean {
  return Boolean(database.get('SELECT 1 FROM stickerSubscriptions WHERE packId = ? AND userId = ?', packId, userId));
}

/** The complete record as one person sees it: clients replace their copy with it. */
export function packFor(server: Server, pack: PackRow, userId: string): StickerPack {
  const owner = requireUser(server, pack.ownerId);
  return {
    id: pack.id,
    name: pack.name,
    isPublic: pack.isPublic === 1,
    isOwned: pack.ownerId === userId,
    isSubscribed: isSubscribed(server, pack.id, userId),
    ownerUsername: owner.username,
    ownerDisplayName: owner.displayName,
    stickers: stickersIn(server, pack.id),
  };
}
