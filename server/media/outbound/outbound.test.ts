import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { networkInterfaces } from 'node:os';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { type Device, register } from '../../testing/testPerson';
import { startTestServer, type TestServer } from '../../testing/testServer';
import { type MediaHost, sampleFilm, serveBytes, startMediaHost } from '../testing/mediaHost';
import { isPublicAddress } from './addressRule';
import { readMediaHosts } from './mediaHosts';

const nameServer = vi.hoisted(() => ({ address: '' }));
vi.mock('node:dns/promises', async (load) => {
  const dns = await load<typeof import('node:dns/promises')>();
  class Resolver extends dns.Resolver {
    constructor(options: object) {
      super(options);
      this.setServers([nameServer.address]);
    }
  }
  return { ...dns, Resolver };
});
// This machine has no IPv6.
vi.mock('node:os', async (load) => ({ ...(await load<typeof import('node:os')>()), networkInterfaces: () => ({}) }));

describe('the address rule', () => {
  test.each([
    ['this machine', '127.0.0.1 127.255.0.9 0.0.0.0 0.1.2.3 ::1 ::'],
    ['home networks', '10.0.0.1 172.16.0.1 172.31.255.255 192.168.1.1 100.64.0.1 fc00::1 fd12::1 fec0::1'],
    ['link-local addresses', '169.254.169.254 fe80::1 fe80::1%eth0'],
    [
      'groups and reserved ranges',
      '224.0.0.1 255.255.255.255 240.0.0.1 198.18.0.1 192.0.2.1 ff02::1 2001:db8::1 4000::1',
    ],
    ['IPv4 inside IPv6', '::ffff:127.0.0.1 ::ffff:a00:1 ::7f00:1 ::8.8.8.8 64:ff9b::7f00:1 2002:7f00:1:: 2001::1'],
    ['what is no address', 'localhost 1.2.3.4.5'],
  ])('refuses %s', (_kind, addresses) => {
    expect(addresses.split(' ').filter((address) => isPublicAddress(address, {}))).toEqual([]);
  });

  test.each(['8.8.8.8', '172.32.0.1', '100.128.0.1', '::ffff:8.8.8.8', '2a00:1450::1'])('allows %s', (address) => {
    expect(isPublicAddress(address, {})).toBe(true);
  });

  test.each([
    ['its own IPv6 address', '2a00:1450:1:2::5', false],
    ['the router beside it', '2a00:1450:1:2::1', false],
    ['another network of the same home', '2a00:1450:1:ff::1', false],
    ['the home next door', '2a00:1450:1:100::1', true],
    ['a neighbour in a wide network', '2a00:1451:0:ffff::1', false],
    ['its own IPv4 address', '8.8.4.4', false],
    ['its own IPv4 address inside IPv6', '::ffff:8.8.4.4', false],
    ['a host beside it in the data centre', '8.8.4.5', true],
  ])('knows where the machine is: %s', (_what, address, isPublic) => {
    const describe = (cidr: string) => ({
      address: cidr.split('/')[0] ?? '',
      family: cidr.includes(':') ? 'IPv6' : 'IPv4',
      cidr,
    });
    const cidrs = ['127.0.0.1/8', '8.8.4.4/20', 'fe80::5/64', '2a00:1450:1:2::5/128', '2a00:1451::5/48'];
    const interfaces = { lo: undefined, eth0: cidrs.map(describe) } as unknown as ReturnType<typeof networkInterfaces>;
    expect(isPublicAddress(address, interfaces)).toBe(isPublic);
  });
});

describe('the outbound client', () => {
  const DNS: Record<string, string[]> = {
    localhost: ['127.0.0.1'],
    'listed.test': ['127.0.0.1'],
    'unlisted.test': ['127.0.0.1'],
    'mixed.test': ['127.0.0.1', '8.8.8.8'],
  };
  let server: TestServer;
  let host: MediaHost;
  let anna: Device;

  beforeAll(async () => {
    host = await startMediaHost({
      '/film': serveBytes(sampleFilm(), 'video/mp4'),
      '/redirect': ({ url = '' }, response) => response.writeHead(302, { location: url.split('?to=')[1] }).end(),
      '/endless': ({ url }, response) => response.writeHead(302, { location: `${url}x` }).end(),
    });
    server = await startTestServer({ mediaHosts: ['listed.test'], resolveHost: async (name) => DNS[name] ?? [] });
    anna = await register(server, 'anna');
  });
  afterAll(async () => {
    anna.leave();
    host.close();
    await server.close();
  });

  const listed = (path: string) => `http://listed.test:${host.port}${path}`;
  async function statusOf(link: string): Promise<number> {
    const headers = { authorization: `Bearer ${anna.token}` };
    const response = await fetch(`${server.url}/api/media/proxy?url=${encodeURIComponent(link)}`, { headers });
    await response.arrayBuffer();
    return response.status;
  }

  test.each([
    ...['127.0.0.1', '127.1', '2130706433', '0x7f.1', '0177.0.0.1', '0', '①②⑦.0.0.1', '[::1]', '[::ffff:127.0.0.1]'],
    ...['LOCALHOST', 'unlisted.test', 'mixed.test', 'listed.test@127.0.0.1'],
  ])('does not connect to %s, not for a redirect or a title either', async (spelling) => {
    const link = `http://${spelling}:${host.port}/film`;
    host.requests.length = 0;
    expect(await statusOf(link)).toBe(403);
    expect(await statusOf(listed(`/redirect?to=${new URL(link)}`))).toBe(403);
    await anna.get(`/api/media/resolve-meta?url=${encodeURIComponent(link)}`);
    expect(host.requests.filter(({ url }) => url === '/film')).toEqual([]);
  });

  test('reaches a listed host, also through a redirect', async () => {
    expect(await statusOf(listed('/redirect?to=/film'))).toBe(200);
  });

  test('gives up after five redirects, and at other protocols', async () => {
    host.requests.length = 0;
    expect(await statusOf(listed('/endless?x'))).toBe(502);
    expect(host.requests).toHaveLength(6);
    expect(await statusOf(listed('/redirect?to=file:///etc/passwd'))).toBe(502);
    expect(await statusOf('file:///etc/passwd')).toBe(400);
  });

  test('no host decides how long a connection to it stays open', { timeout: 20_000 }, async () => {
    const clinging = createServer({ keepAliveTimeout: 0 }, (_request, response) =>
      response.writeHead(404, { 'keep-alive': 'timeout=600' }).end(),
    );
    await once(clinging.listen(0), 'listening');
    const connected = once(clinging, 'connection');
    expect(await statusOf(`http://listed.test:${(clinging.address() as AddressInfo).port}`)).toBe(502);
    const [connection] = await connected;
    await once(connection, 'close');
    clinging.close();
  });

  test('never fetches from this server, even under a listed name', async () => {
    const path = `/api/watch-party/demo/ambient.wav?token=${anna.token}`;
    expect(await statusOf(`http://listed.test:${server.port}${path}`)).toBe(502);
  });
});

test('links whose name servers never answer keep nobody from the others', async () => {
  const names = createSocket('udp4', (question, { port }) => {
    // As some home routers do, it leaves questions about IPv6 without an answer.
    const isForIPv4 = question.includes(Buffer.from([0, 0, 1, 0, 1]));
    if (!isForIPv4 || question.includes('silent')) return;
    const answer = Buffer.from([0xc0, 12, 0, 1, 0, 1, 0, 0, 0, 0, 0, 4, 127, 0, 0, 1]);
    const header = Buffer.from([0x81, 0x80, 0, 1, 0, 1, 0, 0, 0, 0]);
    const asked = question.subarray(12, question.indexOf(0, 12) + 5);
    names.send(Buffer.concat([question.subarray(0, 2), header, asked, answer]), port);
  });
  await new Promise<void>((bound) => names.bind(0, '127.0.0.1', bound));
  nameServer.address = `127.0.0.1:${names.address().port}`;
  const server = await startTestServer({ resolveHost: undefined });
  const [anna, eva] = [await register(server, 'anna'), await register(server, 'eva')];
  const film = (host: string) => `/api/media/proxy?url=http://${host}/film`;

  const hanging = Array.from({ length: 10 }, () => eva.call('GET', film('silent.test')).catch(() => {}));
  const begunAt = performance.now();
  // The name is found, and leads to this machine.
  expect(await anna.call('GET', film('film.test'))).toMatchObject({ status: 403 });
  expect(performance.now() - begunAt).toBeLessThan(2000);

  for (const person of [anna, eva]) person.leave();
  await server.close();
  await Promise.all(hanging);
  names.close();
});

test('listed hosts are spelled as in links, and have no port', () => {
  expect(readMediaHosts(' NAS.local,192.168.1.5, ::1,[FD00::0:1],')).toEqual([
    'nas.local',
    '192.168.1.5',
    '::1',
    'fd00::1',
  ]);
  expect(() => readMediaHosts('nas.local:8096')).toThrow('without ports');
});
