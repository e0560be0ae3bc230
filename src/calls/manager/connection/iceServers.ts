const DEFAULT_PORT = 3478;

export interface RelaySettings {
  /** A name or an IP address, with or without a port. */
  host?: string;
  username?: string;
  credential?: string;
}

/** Helps devices behind routers to find each other; the relay passes on what can't go directly. */
export function iceServers({ host, username, credential }: RelaySettings): RTCIceServer[] {
  const publicServers = ['stun.nextcloud.com:3478', 'stun.sipgate.net:3478', 'stun.cloudflare.com:3478'].map(
    (address) => ({ urls: `stun:${address}` }),
  );
  // With an empty credential every connection would throw.
  if (!host || !credential) return publicServers;
  const address = readAddress(host.trim());
  if (!address) {
    console.warn('[WebRTC] The relay is left out, its host is no address:', host);
    return publicServers;
  }
  const relay = `turn:${address}`;
  return [
    { urls: `stun:${address}` },
    { urls: [`${relay}?transport=udp`, `${relay}?transport=tcp`], username: username || 'qel', credential },
    ...publicServers,
  ];
}

/** As "host:port". Null for anything else, which would make every connection throw. */
function readAddress(host: string): string | null {
  const isBareIpv6 = /^[\da-f]*(:[\da-f]*){2,}$/i.test(host);
  if (isBareIpv6) return `[${host}]:${DEFAULT_PORT}`;
  const [, name, port = DEFAULT_PORT] = /^([\w.-]+|\[[\da-f:]+\])(?::(\d+))?$/i.exec(host) ?? [];
  return name && Number(port) > 0 && Number(port) <= 65_535 ? `${name}:${port}` : null;
}

export const ICE_SERVERS = iceServers({
  host: import.meta.env.QEL_RELAY_HOST,
  username: import.meta.env.QEL_RELAY_USER,
  credential: import.meta.env.QEL_RELAY_CREDENTIAL,
});
