/** The one server of a session: its address, the token, and requests that carry both. */
export interface ServerAccess {
  getServerUrl(): string;
  /** Stores a complete address, or removes the stored one for "". */
  setServerUrl(address: string): void;
  /** The absolute address of a server path. */
  resolveUrl(path: string): string;
  getAuthToken(): string;
  setAuthToken(token: string | null): void;
  /** Sends "/api/" and "/uploads/" paths to the server, with the token; everything else as it is. */
  fetch: typeof fetch;
  /** A JSON request: throws a `Failure` with the server's own text, or says what is wrong with the connection. */
  apiFetch<Reply = Record<string, unknown>>(path: string, body?: object, method?: string): Promise<Reply>;
  /** The stored token was refused. */
  onUnauthorized(listener: () => void): () => void;
  /** For requests that bring the token themselves. */
  reportUnauthorized(refusedToken: string): void;
}
