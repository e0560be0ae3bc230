/*
 * Renders the two speech cards of the AI panel: recognition of voice messages and speech
 * synthesis. Both take their values and handlers from `bind`, so they keep no state of their own.
 * Each has a separate optional key that can be typed or deleted. What is said about a stored key
 * comes from `statusTexts`.
 */
import { Mic, Volume2 } from 'lucide-react';
import type { TtsProvider } from '../../../protocol/bots/aiSettings';
import { ChoiceField, FieldPair, SecretField, SettingField } from '../../settings/developer/services/fields';
import { PanelHead, WrappingRow } from '../../settings/developer/services/ServicePanel';
import { Badge } from '../../widgets/kit/Badge';
import { Card } from '../../widgets/kit/Card';
import { engineStates, ttsKeyPlaceholder, whisperKeyTexts } from './statusTexts';
import type { AiProvider } from './useAiProvider';

/**
 * `satisfies` rejects a value that is not a `TtsProvider`, but it does not report a provider that
 * has no entry here.
 */
const TTS_ENGINES = [
  { value: 'auto', label: 'Авто (Edge TTS / API / Piper / Браузер)' },
  { value: 'edge', label: 'Нейросеть Edge TTS (живые русские голоса)' },
  { value: 'piper', label: 'Локальный Piper TTS' },
  { value: 'openai', label: 'OpenAI TTS API' },
  { value: 'browser', label: 'Только браузер (Web Speech)' },
] satisfies { value: TtsProvider; label: string }[];

/**
 * The key's state is read from the full status, as it tells what the server holds. The placeholder
 * uses `statusForKey`, which is null once the form's address differs from the stored one, so it
 * stops offering to leave the field empty.
 */
export function RecognitionFields({
  provider: { status, statusForKey, bind, isBusy, save },
}: {
  provider: AiProvider;
}) {
  // Clearing is a save: it sends the whole form with the flag for this key, so other unsaved edits
  // are stored along with it.
  const clear = { label: 'Удалить отдельный Whisper-ключ', disabled: isBusy, onClick: () => save('whisperApiKey') };

  // Deleting is offered only for a key stored in the settings. For one that comes from the
  // environment or is inherited from the main key, `clear` is false.
  return (
    <Card>
      <PanelHead icon={Mic} title="Прослушка голосовых (Whisper)" />
      <FieldPair>
        <SettingField
          label="Whisper модель"
          placeholder="whisper-large-v3-turbo / whisper-1"
          {...bind('whisperModel')}
        />
        <SettingField
          label="Отдельный URL (необязательно)"
          inputMode="url"
          placeholder="Пусто = основной Base URL"
          {...bind('whisperBaseUrl')}
        />
      </FieldPair>
      <SecretField
        label="Ключ Whisper"
        noun="ключ"
        clear={status?.whisperApiKeySource === 'settings' && clear}
        state={whisperKeyTexts(status).state}
        placeholder={whisperKeyTexts(statusForKey('whisperApiKey')).placeholder}
        {...bind('whisperApiKey')}
      />
    </Card>
  );
}

/**
 * Unlike the Whisper key, this one has no state line: the placeholder alone tells whether a
 * separate key is stored.
 */
export function SynthesisFields({ provider: { status, statusForKey, bind, isBusy, save } }: { provider: AiProvider }) {
  const clear = { label: 'Удалить отдельный TTS-ключ', disabled: isBusy, onClick: () => save('ttsApiKey') };

  // The badges come from the status, not from the engine chosen in the form. Their texts serve as
  // React keys, which works because each begins with a different title.
  return (
    <Card data-qel-dev-voice-tts="true">
      <PanelHead icon={Volume2} title="Озвучка голосового бота (TTS) и STT" />
      <WrappingRow>
        {engineStates(status).map(({ text, isReady }) => (
          <Badge key={text} tone={isReady ? 'ready' : undefined}>
            {text}
          </Badge>
        ))}
      </WrappingRow>
      <FieldPair>
        <ChoiceField label="Движок озвучки (TTS)" options={TTS_ENGINES} {...bind('ttsProvider')} />
        <SettingField
          label="TTS Base URL (необязательно)"
          inputMode="url"
          placeholder="https://api.openai.com/v1"
          {...bind('ttsBaseUrl')}
        />
        <SettingField label="TTS Модель" placeholder="tts-1" {...bind('ttsModel')} />
        <SettingField label="TTS Голос по умолчанию" placeholder="alloy / nova / onyx" {...bind('ttsVoice')} />
      </FieldPair>
      <SecretField
        label="Ключ TTS"
        noun="ключ"
        placeholder={ttsKeyPlaceholder(statusForKey('ttsApiKey'))}
        clear={status?.ttsApiKeySource === 'settings' && clear}
        {...bind('ttsApiKey')}
      />
    </Card>
  );
}
