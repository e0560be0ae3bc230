/** What the desktop shell offers a page; each operation may be missing. */
export interface DesktopApi {
  secureAvailable?: boolean | (() => unknown);
  secureGet?(item: string): unknown;
  secureDelete?(item: string): unknown;
  deleteSecureItem?(item: string): unknown;
  safeStorageDelete?(item: string): unknown;
  clearSecureStorage?(): unknown;
  secureClear?(): unknown;
}

const MASTER_KEY_ITEM = 'master_key';

/** The Base64 text of a master key that an older client left there. Nothing is written there any more. */
export async function readDesktopMasterKey(api: DesktopApi | undefined): Promise<string> {
  if (!api?.secureGet || !(await isAvailable(api))) return '';
  const text = await quietly(() => api.secureGet?.(MASTER_KEY_ITEM));
  return typeof text === 'string' ? text : '';
}

export async function clearDesktopSecureStorage(api: DesktopApi | undefined): Promise<void> {
  await quietly(() => api?.secureDelete?.(MASTER_KEY_ITEM));
  await quietly(() => api?.deleteSecureItem?.(MASTER_KEY_ITEM));
  await quietly(() => api?.safeStorageDelete?.(MASTER_KEY_ITEM));
  await quietly(() => api?.clearSecureStorage?.());
  await quietly(() => api?.secureClear?.());
}

async function isAvailable(api: DesktopApi): Promise<boolean> {
  const { secureAvailable } = api;
  return (typeof secureAvailable === 'function' ? await quietly(() => secureAvailable()) : secureAvailable) === true;
}

async function quietly(call: () => unknown): Promise<unknown> {
  try {
    return await call();
  } catch {
    return undefined;
  }
}
