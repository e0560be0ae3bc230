export interface RelaySettings {
  host?: string;
  username?: string;
  credential?: string;
}

/** Helps devices behind routers to find each other; the relay passes on what can't go directly. */
export function iceServers({ host, username = 'qel', credential }: RelaySettings): RTCIceServer[] {
  const publicServers = ['stun.nextcloud.com:3478', 'stun.sipgate.net:3478', 'stun.cloudflare.com:3478'].map(
    (address) => ({ urls: `stun:${address}` }),
  );
  // With an empty credential every connection would throw.
  if (!host || !credential) return publicServers;
  const relay = `turn:${host}:3478`;
  return [
    { urls: `stun:${host}:3478` },
    { urls: [`${relay}?transport=udp`, `${relay}?transport=tcp`], username, credential },
    ...publicServers,
  ];
}

export const ICE_SERVERS = iceServers({
  host: import.meta.env.QEL_RELAY_HOST,
  username: import.meta.env.QEL_RELAY_USER,
  credential: import.meta.env.QEL_RELAY_CREDENTIAL,
});
