import type { Server } from '../base/context';
import { AiProvider } from './provider/aiProvider';
import { providerRoutes } from './provider/providerRoutes';
import { countBots } from './rooms/botRecords';
import { roomBots } from './rooms/roomBots';
import { voiceBots } from './voice/voiceBots';

/** The voice bot of calls and the bots of groups, with the AI provider that they share. */
export function bots(server: Server): void {
  const ai = new AiProvider(server);
  roomBots(server, ai);
  const { announceAll } = voiceBots(server, ai);
  providerRoutes(server, ai, { countBots: () => countBots(server), onSaved: announceAll });
}
