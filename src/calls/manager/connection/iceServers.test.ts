/*
 * Checks the server list built from relay settings: a usable relay contributes a STUN and a TURN
 * entry at the front, and three STUN servers close the list either way. The second table covers
 * how a host is turned into an address.
 */
import { expect, it, vi } from 'vitest';
import { iceServers, type RelaySettings } from './iceServers';

const relay = [
  { urls: 'stun:10.0.0.1:3478' },
  {
    urls: ['turn:10.0.0.1:3478?transport=udp', 'turn:10.0.0.1:3478?transport=tcp'],
    username: 'qel',
    credential: 'secret',
  },
];

it.each<[string, RelaySettings, object[]]>([
  ['a complete relay comes first', { host: '10.0.0.1', credential: 'secret' }, relay],
  ['an empty user name is the default one', { host: '10.0.0.1', username: '', credential: 'secret' }, relay],
  ['one without a credential is left out', { host: '10.0.0.1', credential: '' }, []],
  ['as is none at all', {}, []],
])('%s', (_, settings, expected) => {
  const servers = iceServers(settings);
  // Cutting off the last three leaves just the relay's entries, or nothing when the relay was
  // dropped.
  expect(servers.slice(0, -3)).toEqual(expected);
  for (const { urls } of servers.slice(-3)) expect(urls).toMatch(/^stun:/);
});

// A missing port becomes 3478, spaces are trimmed and a bare IPv6 address gets brackets. Port
// 70000 exceeds 65535, and a full URL is no host, so both drop the relay.
it.each([
  ['relay.example:5349', 'relay.example:5349'],
  [' relay.example ', 'relay.example:3478'],
  ['2001:db8::1', '[2001:db8::1]:3478'],
  ['[2001:db8::1]:443', '[2001:db8::1]:443'],
  ['relay.example:70000', undefined],
  ['https://relay.example/', undefined],
])('the relay host "%s" is reached at %s', (host, address) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  // An entry's urls may be one string or an array; flatMap puts both into one flat list.
  const urls = iceServers({ host, credential: 'secret' }).flatMap((server) => server.urls);
  const expected = [`stun:${address}`, `turn:${address}?transport=udp`, `turn:${address}?transport=tcp`];
  expect(urls.slice(0, -3)).toEqual(address ? expected : []);
});
