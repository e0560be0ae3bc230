import { readCount, readRecord, readText, type UntrustedRecord } from './untrusted';

export const DEFAULT_YADISK_FOLDER = 'QEL_Messenger_Storage';
export const DEFAULT_YADISK_MIN_SIZE_BYTES = 1024 * 1024;

/** Where the folder lies: at the top of the disk, in the application's own folder, or wherever the token may write. */
export const YADISK_ROOT_MODES = ['auto', 'disk', 'app'] as const;

export type YaDiskRootMode = (typeof YADISK_ROOT_MODES)[number];

export interface YaDiskQuota {
  limitBytes: number;
  usageBytes: number;
  /** The largest file that the provider accepts. */
  maxFileSizeBytes: number;
  paid: boolean;
  accountLogin: string;
}

export interface YaDiskStats {
  cloudCount: number;
  cloudBytes: number;
  /** Attachments of messages of the type "file" that are still on the server. */
  localOrdinaryCount: number;
  localOrdinaryBytes: number;
  /** Those of them that are large enough to be moved. */
  localEligibleCount: number;
  localEligibleBytes: number;
  activeOffloads: number;
  queueLength: number;
}

/** The answer of "/api/dev/yadisk/status" and "/api/dev/yadisk/config". */
export interface YaDiskStatus {
  /** Files are moved automatically. */
  enabled: boolean;
  /** A working token is stored. */
  connected: boolean;
  accountLogin: string;
  /** The smallest file that is moved. */
  minSizeBytes: number;
  folderName: string;
  rootMode: YaDiskRootMode;
  /** "disk:/…" or "app:/…"; empty while "auto" hasn't chosen yet. */
  folderPath: string;
  /** The redirect address to register with the provider. */
  callbackUrl: string;
  hasOAuthToken: boolean;
  tokenMasked: string;
  hasClientId: boolean;
  clientIdMasked: string;
  hasClientSecret: boolean;
  lastError?: string;
  /** Only with "?quota=1", and only if the token may read it. */
  quota?: YaDiskQuota;
  stats: YaDiskStats;
}

/** The body of "/api/dev/yadisk/config". A field that is left out keeps its value. */
export interface YaDiskConfig {
  enabled?: boolean;
  minSizeBytes?: number;
  folderName?: string;
  rootMode?: YaDiskRootMode;
  oauthToken?: string;
  clientId?: string;
  clientSecret?: string;
}

export interface YaDiskOAuthStart {
  authUrl: string;
}

export interface YaDiskTestResult {
  quota?: YaDiskQuota;
  folderPath: string;
}

export interface YaDiskMigrateResult {
  queuedCount: number;
  queuedBytes: number;
}

/** The sign-in's result page posts `{ type, ok }` with this type to the window that opened it. */
export const YADISK_OAUTH_MESSAGE = 'qel-yadisk-oauth';

/** As a client holds it: another server may keep no statistics. */
export type ReceivedYaDiskStatus = Omit<YaDiskStatus, 'stats'> & { stats?: YaDiskStats };

// Each normaliser gives null for an answer that is no record, or that carries an error in place of its fields.

export function normalizeYaDiskStatus(input: unknown): ReceivedYaDiskStatus | null {
  const status = readAnswer(input);
  if (!status) return null;
  return {
    enabled: status.enabled === true,
    connected: status.connected === true,
    accountLogin: readText(status.accountLogin),
    minSizeBytes: readCount(status.minSizeBytes) ?? DEFAULT_YADISK_MIN_SIZE_BYTES,
    folderName: readText(status.folderName) || DEFAULT_YADISK_FOLDER,
    rootMode: YADISK_ROOT_MODES.find((mode) => mode === status.rootMode) ?? 'auto',
    folderPath: readText(status.folderPath),
    callbackUrl: readText(status.callbackUrl),
    hasOAuthToken: status.hasOAuthToken === true,
    tokenMasked: readText(status.tokenMasked),
    hasClientId: status.hasClientId === true,
    clientIdMasked: readText(status.clientIdMasked),
    hasClientSecret: status.hasClientSecret === true,
    lastError: readText(status.lastError) || undefined,
    quota: readQuota(status.quota),
    stats: readStats(status.stats),
  };
}

/** Only a web address counts: a "javascript:" one would run as the app. */
export function normalizeYaDiskOAuthStart(input: unknown): YaDiskOAuthStart | null {
  const authUrl = readText(readAnswer(input)?.authUrl);
  return /^https?:\/\//i.test(authUrl) ? { authUrl } : null;
}

export function normalizeYaDiskTestResult(input: unknown): YaDiskTestResult | null {
  const result = readAnswer(input);
  return result && { quota: readQuota(result.quota), folderPath: readText(result.folderPath) };
}

export function normalizeYaDiskMigrateResult(input: unknown): YaDiskMigrateResult | null {
  const result = readAnswer(input);
  return result && { queuedCount: countOf(result.queuedCount), queuedBytes: countOf(result.queuedBytes) };
}

function readAnswer(input: unknown): UntrustedRecord | null {
  const answer = readRecord(input);
  return answer?.error ? null : answer;
}

function readQuota(input: unknown): YaDiskQuota | undefined {
  const quota = readRecord(input);
  if (!quota) return undefined;
  return {
    limitBytes: countOf(quota.limitBytes),
    usageBytes: countOf(quota.usageBytes),
    maxFileSizeBytes: countOf(quota.maxFileSizeBytes),
    paid: quota.paid === true,
    accountLogin: readText(quota.accountLogin),
  };
}

function readStats(input: unknown): YaDiskStats | undefined {
  const stats = readRecord(input);
  if (!stats) return undefined;
  return {
    cloudCount: countOf(stats.cloudCount),
    cloudBytes: countOf(stats.cloudBytes),
    localOrdinaryCount: countOf(stats.localOrdinaryCount),
    localOrdinaryBytes: countOf(stats.localOrdinaryBytes),
    localEligibleCount: countOf(stats.localEligibleCount),
    localEligibleBytes: countOf(stats.localEligibleBytes),
    activeOffloads: countOf(stats.activeOffloads),
    queueLength: countOf(stats.queueLength),
  };
}

function countOf(input: unknown): number {
  return readCount(input) ?? 0;
}
