import type { IncomingMessage } from 'node:http';
import type { FastifyRequest } from 'fastify';
import ipaddr from 'ipaddr.js';

/**
 * Whose share of the server a request takes. A person gets at most twice as much as one device, so that more sign-ins
 * don't bring more. And a thief with one device can't keep the owner from changing the password with another.
 */
export interface Share {
  person: string;
  device: string;
}

export function shareOf({ caller, raw }: FastifyRequest): Share {
  return caller ? { person: caller.id, device: caller.session } : shareOfStranger(raw);
}

/** By address. */
export function shareOfStranger(request: IncomingMessage): Share {
  const address = addressOf(request);
  return { person: address, device: address };
}

/**
 * Where a request comes from, as far as limits tell strangers apart. A proxy on this machine names whom it serves at the
 * end of a header. From elsewhere anybody could write that header.
 */
export function addressOf({ socket, headers }: IncomingMessage): string {
  const sender = socket.remoteAddress ?? '';
  const served = String(headers['x-forwarded-for'] ?? '')
    .split(',')
    .at(-1)
    ?.trim();
  return networkOf(served && ipaddr.isValid(served) && isThisMachine(sender) ? served : sender);
}

function isThisMachine(ip: string): boolean {
  return ipaddr.isValid(ip) && ipaddr.process(ip).range() === 'loopback';
}

/** Whoever has one IPv6 address has many: homes get the 2^72 around it. */
export function networkOf(ip: string): string {
  if (!ipaddr.isValid(ip)) return ip;
  const address = ipaddr.process(ip);
  if (address instanceof ipaddr.IPv4) return address.toString();
  const [first, second, third, fourth = 0] = address.parts;
  return [first, second, third, fourth >> 8].join(':');
}
