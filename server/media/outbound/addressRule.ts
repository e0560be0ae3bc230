import ipaddr from 'ipaddr.js';

/** The only IPv6 block that is given out. What lies outside has no name in the library, and would pass as unicast. */
const GLOBAL_IPV6 = ipaddr.IPv6.parseCIDR('2000::/3');

/** Whether an IP address is on the public internet, and not this machine, the home network or a reserved range. */
export function isPublicAddress(text: string): boolean {
  if (!ipaddr.isValid(text)) return false;
  // The library reads the obsolete form "::1.2.3.4" as IPv4, which the system doesn't.
  if (/^::\d+\./.test(text)) return false;
  const address = ipaddr.process(text);
  return address.range() === 'unicast' && (address instanceof ipaddr.IPv4 || address.match(GLOBAL_IPV6));
}
