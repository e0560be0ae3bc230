import { networkInterfaces } from 'node:os';
import ipaddr from 'ipaddr.js';

/** The only IPv6 block that is given out. What lies outside has no name in the library, and would pass as unicast. */
const GLOBAL_IPV6 = ipaddr.IPv6.parseCIDR('2000::/3');

/** A provider gives each home so many addresses. Its networks have a part of them each. */
const IPV6_HOME_PREFIX = 56;

/**
 * Whether an IP address is on the public internet, and not this machine, the home network or a reserved range. The
 * interfaces are read each time: a provider changes the addresses, and a machine moves.
 */
export function isPublicAddress(text: string, interfaces = networkInterfaces()): boolean {
  if (!ipaddr.isValid(text)) return false;
  // The library reads the obsolete form "::1.2.3.4" as IPv4, which the system doesn't.
  if (/^::\d+\./.test(text)) return false;
  const address = ipaddr.process(text);
  if (address.range() !== 'unicast') return false;
  const own = Object.values(interfaces).flatMap((list) => list ?? []);
  // Not the network around a public IPv4 address: it is a data centre's, and full of other people's hosts.
  if (address instanceof ipaddr.IPv4) return !own.some((one) => one.address === address.toString());
  const isAtHome = own.some(({ family, cidr }) => {
    if (family !== 'IPv6' || !cidr) return false;
    const [ownAddress, prefix] = ipaddr.IPv6.parseCIDR(cidr);
    return address.match(ownAddress, Math.min(prefix, IPV6_HOME_PREFIX));
  });
  return address.match(GLOBAL_IPV6) && !isAtHome;
}

/** Whether this machine itself has an address of the public internet, beside those of IPv4. */
export function hasPublicIPv6(interfaces = networkInterfaces()): boolean {
  const own = Object.values(interfaces).flatMap((list) => list ?? []);
  return own.some(({ family, address }) => family === 'IPv6' && ipaddr.IPv6.parse(address).match(GLOBAL_IPV6));
}
