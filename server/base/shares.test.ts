/*
 * Checks which requests `addressOf` puts under one address, by comparing its results for pairs of
 * made-up requests; the address text itself is left open.
 */
import type { IncomingMessage } from 'node:http';
import { expect, it } from 'vitest';
import { addressOf } from './shares';

const from = (remoteAddress: string, served?: string) =>
  addressOf({ socket: { remoteAddress }, headers: { 'x-forwarded-for': served } } as unknown as IncomingMessage);

it.each([
  ['one home', true, from('2001:db8:1:200::1'), from('2001:db8:1:2ff:ffff::9')],
  ['two homes', false, from('2001:db8:1:200::1'), from('2001:db8:1:300::1')],
  ['one IPv4 address, however it is written', true, from('192.0.2.1'), from('::ffff:192.0.2.1')],
  ['two IPv4 addresses', false, from('192.0.2.1'), from('192.0.2.2')],
  ['a device and the same behind a proxy here', true, from('192.0.2.1'), from('::ffff:127.0.0.1', '192.0.2.1')],
  ['the same over IPv6', true, from('2001:db8::1'), from('::1', '2001:db8::1')],
  ['two devices behind a proxy here', false, from('127.0.0.1', '192.0.2.1'), from('127.0.0.1', '192.0.2.2')],
  ['a device that names others to that proxy', true, from('::1', '10.0.0.9, 192.0.2.1'), from('::1', '192.0.2.1')],
  ['a device that names others to this server', true, from('192.0.2.1', '192.0.2.2'), from('192.0.2.1')],
  ['a header without an address, and none', true, from('127.0.0.1', 'unknown'), from('127.0.0.1')],
])('counts %s together: %s', (_case, isOne, one, other) => {
  expect(one === other).toBe(isOne);
});
