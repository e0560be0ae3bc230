import { AI_PROVIDER_PRESETS, type AiBotProviderStatus, type AiModelOption } from '../../../protocol/bots/aiSettings';
import type { Server } from '../../base/context';
import { Fields } from '../../base/fields';
import { maskSecret } from '../../base/serviceSettings';
import { requireDeveloper } from '../../people/users';
import type { AiProvider } from './aiProvider';
import { hasAccess, saveProviderSettings } from './providerSettings';

interface Bots {
  countBots(): Pick<AiBotProviderStatus, 'activeBots' | 'totalBots'>;
  onSaved(): void;
}

/** This server has no speech engines of its own. */
const LOCAL_ENGINES = {
  edgeTtsStatus: { available: false },
  localSttStatus: {
    engine: '',
    backend: '',
    model: '',
    available: false,
    fasterWhisperAvailable: false,
    voskAvailable: false,
  },
  piperStatus: { available: false, availableVoices: [] },
};

/** Developers set the AI provider up and test it. */
export function providerRoutes(server: Server, ai: AiProvider, bots: Bots): void {
  const { http } = server;

  function status(): AiBotProviderStatus {
    const { values, chat, whisper, tts } = ai.settings();
    return {
      ...values,
      hasApiKey: hasAccess(chat),
      apiKeyMasked: maskSecret(chat.key),
      apiKeySource: chat.keySource,
      whisperApiKeyMasked: maskSecret(whisper.key),
      whisperApiKeySource: whisper.keySource,
      ttsApiKeyMasked: maskSecret(tts.key),
      ttsApiKeySource: tts.keySource,
      recommendedModels: recommendedModels(),
      providerPresets: AI_PROVIDER_PRESETS,
      lastError: ai.lastError,
      ...bots.countBots(),
      ...LOCAL_ENGINES,
    };
  }

  http.get('/api/dev/ai-bot/status', async ({ caller }) => {
    requireDeveloper(server, caller);
    return status();
  });

  http.post('/api/dev/ai-bot/config', async ({ caller, body }) => {
    requireDeveloper(server, caller);
    saveProviderSettings(server, new Fields(body));
    bots.onSaved();
    return status();
  });

  http.post('/api/dev/ai-bot/test', async ({ caller }) => {
    requireDeveloper(server, caller);
    return ai.test([caller.id]);
  });
}

/** The presets' chat models, each with the providers that have it. */
function recommendedModels(): AiModelOption[] {
  return [...new Set(AI_PROVIDER_PRESETS.map((preset) => preset.chatModel))].map((id) => {
    const providers = AI_PROVIDER_PRESETS.filter((preset) => preset.chatModel === id).map((preset) => preset.label);
    return { id, label: `${id} (${providers.join(', ')})` };
  });
}
