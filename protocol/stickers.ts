import { MAX_STICKER_BYTES } from './limits';
import { readCount, readList, readName, readRecord, readText, readTexts } from './untrusted';

export interface Sticker {
  id: string;
  packId: string;
  imageUrl: string;
  mimeType: string;
  emoji: string;
}

export interface StickerPack {
  /** Also the code that people share: whoever knows it may add the pack, even a private one. */
  id: string;
  name: string;
  isPublic: boolean;
  isOwned: boolean;
  isSubscribed: boolean;
  ownerUsername: string;
  ownerDisplayName: string;
  stickers: Sticker[];
}

export interface StickerLimits {
  maxPacks: number;
  maxStickersPerPack: number;
  maxTitleLength: number;
  maxStickerBytes: number;
}

export const DEFAULT_STICKER_LIMITS: Readonly<StickerLimits> = {
  maxPacks: 200,
  maxStickersPerPack: 120,
  maxTitleLength: 64,
  maxStickerBytes: MAX_STICKER_BYTES,
};

const JOB_STATUSES = ['running', 'done', 'cancelled', 'error'] as const;

export interface StickerImportJob {
  id: string;
  status: (typeof JOB_STATUSES)[number];
  /** Stickers handled so far, imported or skipped. */
  current: number;
  total: number;
  imported: number;
  skipped: number;
  title: string;
  /** A large pack is split: the first part comes first. */
  packIds: string[];
  error: string;
}

export interface TelegramImportStatus {
  /** The server has a bot token of its own, so the user needs none. */
  configured: boolean;
}

export interface TelegramImportRequest {
  /** A pack's link or short name. */
  packInput: string;
  customName?: string;
  isPublic: boolean;
  /** Used for this import alone, and stored nowhere. */
  botToken?: string;
}

export const DEFAULT_BOT_API_BASE_URL = 'https://api.telegram.org';

export interface TelegramBotStatus {
  enabled: boolean;
  apiBaseUrl: string;
  hasBotToken: boolean;
  botTokenMasked: string;
  /** "db" for a token that a developer stored and may clear, "env" for one the server was started with. */
  botTokenSource: string;
  workingIp?: string;
}

export interface DevTelegramConfigRequest {
  enabled: boolean;
  apiBaseUrl: string;
  /** Without this and `clearToken`, the stored token stays. */
  botToken?: string;
  clearToken?: boolean;
}

export interface TelegramBotTestResult {
  botUsername: string;
  botName: string;
  latencyMs: number;
  resolvedVia: string;
}

/** Null for a sticker that could neither be shown nor named. */
export function normalizeSticker(input: unknown, packId = ''): Sticker | null {
  const sticker = readRecord(input) ?? {};
  const id = readText(sticker.id);
  const imageUrl = readText(sticker.imageUrl);
  if (!id || !imageUrl) return null;
  return {
    id,
    packId: readText(sticker.packId) || packId,
    imageUrl,
    mimeType: readText(sticker.mimeType),
    emoji: readText(sticker.emoji),
  };
}

export function normalizeStickerPack(input: unknown): StickerPack | null {
  const pack = readRecord(input) ?? {};
  const id = readText(pack.id);
  if (!id) return null;
  return {
    id,
    name: readName(pack.name),
    isPublic: pack.isPublic === true,
    // Servers that know no subscriptions leave the flag out.
    isOwned: pack.isOwned !== false,
    isSubscribed: pack.isSubscribed === true,
    ownerUsername: readName(pack.ownerUsername),
    ownerDisplayName: readName(pack.ownerDisplayName),
    stickers: readList(pack.stickers).flatMap((sticker) => normalizeSticker(sticker, id) ?? []),
  };
}

export function normalizeStickerPacks(input: unknown): StickerPack[] {
  return readList(input).flatMap((pack) => normalizeStickerPack(pack) ?? []);
}

export function normalizeStickerLimits(input: unknown): StickerLimits | null {
  const limits = readRecord(input);
  if (!limits) return null;
  const read = (name: keyof StickerLimits) => readCount(limits[name]) || DEFAULT_STICKER_LIMITS[name];
  return {
    maxPacks: read('maxPacks'),
    maxStickersPerPack: read('maxStickersPerPack'),
    maxTitleLength: read('maxTitleLength'),
    maxStickerBytes: read('maxStickerBytes'),
  };
}

export function normalizeImportJob(input: unknown): StickerImportJob | null {
  const job = readRecord(input) ?? {};
  const id = readText(job.id);
  const status = JOB_STATUSES.find((known) => known === job.status);
  if (!id || !status) return null;
  return {
    id,
    status,
    current: readCount(job.current) ?? 0,
    total: readCount(job.total) ?? 0,
    imported: readCount(job.imported) ?? 0,
    skipped: readCount(job.skipped) ?? 0,
    title: readText(job.title),
    packIds: readTexts(job.packIds),
    error: readText(job.error),
  };
}

export function normalizeBotStatus(input: unknown): TelegramBotStatus | null {
  const status = readRecord(input);
  if (!status) return null;
  return {
    enabled: status.enabled === true,
    apiBaseUrl: readText(status.apiBaseUrl) || DEFAULT_BOT_API_BASE_URL,
    hasBotToken: status.hasBotToken === true,
    botTokenMasked: readText(status.botTokenMasked),
    botTokenSource: readText(status.botTokenSource),
    workingIp: readText(status.workingIp) || undefined,
  };
}

/** Null unless the test has passed. */
export function normalizeBotTestResult(input: unknown): TelegramBotTestResult | null {
  const result = readRecord(input);
  if (result?.ok !== true) return null;
  return {
    botUsername: readText(result.botUsername),
    botName: readText(result.botName),
    latencyMs: readCount(result.latencyMs) ?? 0,
    resolvedVia: readText(result.resolvedVia) || 'https',
  };
}
