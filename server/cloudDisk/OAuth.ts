import { readCount, readText } from '../../protocol/untrusted';
import type { Server } from '../base/context';
import { diskSettings, type Tokens } from './diskSettings';
import { DiskFailure, failureText, type Provider, refusedWith } from './provider';

const OAUTH_URL = 'https://oauth.yandex.ru';
const LONGEST_TOKEN_AGE_MS = 90 * 24 * 60 * 60_000;

/** Gets and renews tokens for the developer's own application. */
export class OAuth {
  readonly #url: string;
  #renewal?: Promise<void>;

  constructor(
    private readonly server: Server,
    private readonly provider: Provider,
  ) {
    this.#url = server.settings.cloudDiskOAuthUrl ?? OAUTH_URL;
  }

  authUrl(callbackUrl: string, state: string): string {
    const { clientId } = diskSettings.read(this.server);
    const query = { response_type: 'code', client_id: clientId, redirect_uri: callbackUrl, state };
    return `${this.#url}/authorize?${new URLSearchParams(query)}`;
  }

  exchangeCode(code: string): Promise<Tokens> {
    return this.#requestTokens({ grant_type: 'authorization_code', code });
  }

  /** The refresh token expires together with the access token, so waiting for a 401 would be too late. */
  renewWhenDue(): void {
    this.#renewal ??= this.#renew()
      .catch((error) => console.error('cloud disk:', error))
      .finally(() => {
        this.#renewal = undefined;
      });
  }

  /** A running renewal is waited for: the old tokens may be void already. */
  async close(): Promise<void> {
    await this.#renewal;
  }

  async #renew(): Promise<void> {
    const { refreshToken, renewAt } = diskSettings.read(this.server);
    if (!refreshToken || this.server.now() < renewAt) return;
    const changes = await this.#requestTokens({ grant_type: 'refresh_token', refresh_token: refreshToken }).then(
      (tokens) => ({ ...tokens, refreshToken: tokens.refreshToken || refreshToken, connected: true, lastError: '' }),
      (error) => ({ lastError: `Не удалось обновить токен. ${failureText(error)}` }),
    );
    // A developer may have disconnected, or pasted another token, meanwhile.
    if (diskSettings.read(this.server).refreshToken === refreshToken) diskSettings.update(this.server, changes);
  }

  async #requestTokens(grant: Record<string, string>): Promise<Tokens> {
    const { clientId, clientSecret } = diskSettings.read(this.server);
    const { status, body } = await this.provider.call(`${this.#url}/token`, {
      method: 'POST',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: String(new URLSearchParams({ ...grant, client_id: clientId, client_secret: clientSecret })),
    });
    if (status >= 500) throw refusedWith(status);
    const token = readText(body.access_token);
    if (!token)
      throw new DiskFailure('Яндекс ID не выдал токен. Проверьте Client ID и Client Secret и войдите заново.');
    const halfLifetimeMs = ((readCount(body.expires_in) ?? Number.POSITIVE_INFINITY) * 1000) / 2;
    return {
      token,
      refreshToken: readText(body.refresh_token),
      renewAt: this.server.now() + Math.min(halfLifetimeMs, LONGEST_TOKEN_AGE_MS),
    };
  }
}
