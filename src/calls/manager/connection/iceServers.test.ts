import { expect, it } from 'vitest';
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
  ['one without a credential is left out', { host: '10.0.0.1', credential: '' }, []],
  ['as is none at all', {}, []],
])('%s', (_, settings, expected) => {
  const servers = iceServers(settings);
  expect(servers.slice(0, -3)).toEqual(expected);
  for (const { urls } of servers.slice(-3)) expect(urls).toMatch(/^stun:/);
});
