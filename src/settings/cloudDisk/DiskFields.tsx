/*
 * Renders the editable settings of the cloud disk. The values live in the shared form, not here:
 * bind ties a field to its entry by name, and edit merges a partial change. The loaded status only
 * supplies labels and placeholders that tell which credentials the server already holds.
 */
import { DEFAULT_YADISK_FOLDER, type YaDiskRootMode } from '../../../protocol/cloudDisk';
import { Switch } from '../../widgets/fields/Switch';
import { Card } from '../../widgets/kit/Card';
import { ChoiceField, FieldPair, SecretField, SettingField } from '../developer/services/fields';
import { thresholdOptions } from './diskForm';
import type { CloudDisk } from './useCloudDisk';

/**
 * With satisfies, a value that is no YaDiskRootMode fails to compile, but a mode missing from the
 * list does not.
 */
const ROOT_MODES = [
  { value: 'auto', label: 'Авто (disk:/ или app:/)' },
  { value: 'disk', label: 'Корень Диска (disk:/)' },
  { value: 'app', label: 'Папка приложения (app:/)' },
] satisfies { value: YaDiskRootMode; label: string }[];

/**
 * A masked credential belongs in a label, never in a field's value: whatever stands in the field
 * is sent as a new credential on saving. An empty field, or one with only blanks, is left out by
 * configToSave, and the server keeps what it has.
 */
export function DiskFields({ disk: { status, form, edit, bind } }: { disk: CloudDisk }) {
  // Before a status has loaded, these are all undefined, and the fields read as if no credential
  // were stored.
  const { hasOAuthToken, tokenMasked, hasClientId, clientIdMasked, hasClientSecret } = status ?? {};

  // The size options are computed from the current value: 3000 adds a seventh entry for 3 KB,
  // while 524288 is already listed and adds none. The switch reports a plain boolean, so it calls
  // edit directly where the other fields use bind.
  return (
    <>
      <Switch
        label="Автовыгрузка обычных файлов на Яндекс Диск"
        data-qel-yadisk-enabled-toggle="true"
        checked={form.enabled}
        onChange={(enabled) => edit({ enabled })}
      />
      <ChoiceField
        label="Минимальный размер"
        data-qel-yadisk-threshold="true"
        options={thresholdOptions(form.minSizeBytes)}
        {...bind('minSizeBytes')}
      />
      <FieldPair>
        <SettingField label="Папка на Диске" placeholder={DEFAULT_YADISK_FOLDER} {...bind('folderName')} />
        <ChoiceField label="Режим папки" data-qel-yadisk-root-mode="true" options={ROOT_MODES} {...bind('rootMode')} />
      </FieldPair>
      <SecretField
        label="Способ 1 — OAuth-токен Яндекс Диска"
        state={hasOAuthToken ? `(сохранён: ${tokenMasked})` : '(быстрый вход)'}
        noun="токен"
        data-qel-yadisk-oauth-token="true"
        placeholder={hasOAuthToken ? 'Оставьте пустым, чтобы не менять токен' : 'y0_... (с Полигона Яндекс Диска)'}
        {...bind('oauthToken')}
      />
      <Card>
        <h3>Способ 2 — Своё приложение Яндекс ID (опционально, автообновление токена)</h3>
        <FieldPair>
          <SettingField
            label={hasClientId ? `Client ID (${clientIdMasked})` : 'Client ID'}
            data-qel-yadisk-client-id="true"
            placeholder={hasClientId ? 'Оставьте пустым' : 'ID приложения Яндекс'}
            {...bind('clientId')}
          />
          <SecretField
            label={hasClientSecret ? 'Client Secret (сохранён)' : 'Client Secret'}
            noun="секрет"
            data-qel-yadisk-client-secret="true"
            placeholder={hasClientSecret ? 'Оставьте пустым' : 'Секрет приложения'}
            {...bind('clientSecret')}
          />
        </FieldPair>
      </Card>
    </>
  );
}
