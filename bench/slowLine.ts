import { execFileSync, spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';

/** A router that lets eight seconds of data wait in one long queue, as many at home do. */
const RATE = '64kbit';
const QUEUE = '64kb';
const INSIDE = 'in a network of its own';

const tc = (command: string) => execFileSync('tc', command.split(' '), { encoding: 'utf8' });

/**
 * Runs a measurement in a network of its own, where a line can be made slow without slowing down the machine. Only Linux
 * has such networks, and only root may make them: elsewhere it says that nothing was measured.
 */
export async function measureInOwnNetwork(module: string, measure: () => Promise<void>): Promise<void> {
  if (process.argv.includes(INSIDE)) return measure();
  const isPossible = ['unshare --net ip link set lo up', 'tc -V'].every((command) => {
    const [program = '', ...words] = command.split(' ');
    return spawnSync(program, words).status === 0;
  });
  if (!isPossible) {
    console.log('– not measured: a slow line needs Linux, root, and the programs unshare, ip and tc');
    return;
  }
  const again = [process.execPath, ...process.execArgv, fileURLToPath(module), INSIDE];
  const { status } = spawnSync('unshare', ['--net', ...again], { stdio: 'inherit' });
  process.exitCode = status ?? 1;
}

/** The network has no line at all before. Packets get the size that they have on a real one. */
export function openOwnNetwork(): void {
  execFileSync('ip', 'link set lo mtu 1500 gso_max_size 1500 gso_max_segs 1 up'.split(' '));
}

/** Makes the way to this port slow, and back. Returns what tells how many bytes have gone there. */
export function slowDown(port: number): () => number {
  tc('qdisc add dev lo root handle 1: htb default 30');
  tc('class add dev lo parent 1: classid 1:30 htb rate 10gbit quantum 60000');
  for (const [number, direction] of [
    [10, 'dport'],
    [11, 'sport'],
  ]) {
    tc(`class add dev lo parent 1: classid 1:${number} htb rate ${RATE} burst 3k cburst 3k quantum 1500`);
    tc(`qdisc add dev lo parent 1:${number} handle ${number}: bfifo limit ${QUEUE}`);
    tc(`filter add dev lo parent 1: protocol ip u32 match ip ${direction} ${port} 0xffff flowid 1:${number}`);
  }
  return () => Number(/bfifo 10: .*\s*Sent (\d+) bytes/.exec(tc('-s qdisc show dev lo'))?.[1]);
}
