import { isIPv6 } from 'node:net';

/** The value of `--media-hosts`, with each host spelled as it is in a parsed link. */
export function readMediaHosts(list = ''): string[] {
  const hosts = list.split(',').map((host) => host.trim());
  return hosts.filter(Boolean).map((host) => {
    const bare = withoutBrackets(host);
    const link = isIPv6(bare) ? `http://[${bare}]` : `http://${host}`;
    if (!URL.canParse(link) || (!isIPv6(bare) && /[:/@?#]/.test(host))) {
      throw new Error(`"${host}" is not a host. --media-hosts takes names without ports, separated by commas.`);
    }
    return withoutBrackets(new URL(link).hostname);
  });
}

const withoutBrackets = (host: string) => host.replace(/^\[(.*)\]$/, '$1');
