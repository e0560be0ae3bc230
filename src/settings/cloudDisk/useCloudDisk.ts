/*
 * Joins the typed form, the server's last known status and the actions on the cloud disk into one
 * object for the settings screen. The status is loaded through useServicePanel, which gets
 * fillForm to copy it into the form; edit and bind change the form alone, until save or signIn
 * sends it. Each action runs inside panel.run under its own DiskAction name and returns the text
 * for a success. What test, migrate and disconnect do afterwards depends on the outcome that run
 * resolves to.
 */
import { useCallback, useMemo, useState } from 'react';
import type { ReceivedYaDiskStatus } from '../../../protocol/cloudDisk';
import { useSession } from '../../widgets/session/SessionProvider';
import { useServicePanel } from '../developer/services/useServicePanel';
import { createDiskClient } from './diskClient';
import {
  configForSignIn,
  configToSave,
  type DiskForm,
  NO_TYPED_CLIENT,
  NO_TYPED_CREDENTIALS,
  STARTING_FORM,
} from './diskForm';
import { fmtSize } from './sizes';
import { useSignInWindow } from './useSignInWindow';

type DiskAction = 'save' | 'oauth' | 'test' | 'migrate' | 'disconnect';

export type CloudDisk = ReturnType<typeof useCloudDisk>;

/** The form for the server's cloud disk. All transfers are the server's own. */
export function useCloudDisk() {
  const { server } = useSession().environment;
  const client = useMemo(() => createDiskClient(server), [server]);
  const [form, setForm] = useState(STARTING_FORM);
  // Overwrites just the four settings that the status shares with the form. Other typed values,
  // such as credentials, survive it.
  const fillForm = useCallback(({ enabled, minSizeBytes, folderName, rootMode }: ReceivedYaDiskStatus) => {
    setForm((typed) => ({ ...typed, enabled, minSizeBytes, folderName, rootMode }));
  }, []);
  const panel = useServicePanel<ReceivedYaDiskStatus, DiskAction>(client.loadYaDiskStatus, fillForm);
  const reloadWithQuota = () => panel.reload(() => client.loadYaDiskStatus({ withQuota: true }));

  // Reloads after a failed sign-in too; just the message is kept for a success.
  const openSignInWindow = useSignInWindow(server.getServerUrl(), (ok) => {
    if (ok) panel.setMessage({ kind: 'ok', text: 'Яндекс Диск успешно авторизован и подключён!' });
    void reloadWithQuota();
  });

  // Works on the latest form, not the one of this render, so an edit made after an await keeps
  // what was typed meanwhile.
  const edit = (change: Partial<DiskForm>) => setForm((typed) => ({ ...typed, ...change }));
  /** The value and the handler of one field. */
  const bind = <Name extends keyof DiskForm>(name: Name) => ({
    value: form[name],
    'data-qel-stored': { ...STARTING_FORM, ...panel.status }[name],
    onChange: (value: DiskForm[Name]) => edit({ [name]: value }),
  });

  const save = () =>
    panel.run('save', async () => {
      panel.takeSavedStatus(await client.saveYaDiskConfig(configToSave(form)));
      // Cleared after the server accepted them: if saving throws, this line is skipped and the
      // typed credentials stay for another try.
      edit(NO_TYPED_CREDENTIALS);
      return 'Настройки Яндекс Диска сохранены';
    });

  const signIn = () =>
    panel.run('oauth', async () => {
      // With no config to store, sign-in starts at once. Otherwise the client is saved first, so
      // that it is in place when the sign-in address is asked for.
      const config = configForSignIn(form);
      if (config) {
        panel.takeSavedStatus(await client.saveOAuthClient(config));
        edit(NO_TYPED_CLIENT);
      }
      // A blocked window throws here, so the text about an open window isn't returned.
      openSignInWindow((await client.startYaDiskOAuth()).authUrl);
      return 'Окно авторизации Яндекс ID открыто. После подтверждения нажмите «Проверить».';
    });

  async function test(): Promise<void> {
    const outcome = await panel.run('test', async () => {
      const { quota, folderPath } = await client.testYaDiskConnection();
      // What it tells about the disk moves the buttons below it: until then nobody may press them.
      await reloadWithQuota();
      const account = quota?.accountLogin ? `@${quota.accountLogin}` : 'Яндекс Диск';
      return `Подключение активно (${account}), папка ${folderPath} готова.`;
    });
    // A success has already reloaded inside the action, so a refusal is the case left to handle
    // here.
    if (outcome === 'refused') await reloadWithQuota();
  }

  async function migrate(): Promise<void> {
    const outcome = await panel.run('migrate', async () => {
      const { queuedCount, queuedBytes } = await client.migrateFilesToYaDisk();
      return queuedCount === 0
        ? 'Нет новых обычных файлов на VPS для переноса в облако.'
        : `В очередь переноса на Яндекс Диск поставлено файлов: ${queuedCount} (${fmtSize(queuedBytes)}).`;
    });
    // Runs after a refusal as well as a success; a server out of reach couldn't answer the reload
    // either.
    if (outcome !== 'unreachable') await panel.reload();
  }

  async function disconnect(): Promise<void> {
    const outcome = await panel.run('disconnect', async () => {
      await client.disconnectYaDisk();
      return 'Яндекс Диск отключён, токены очищены.';
    });
    if (outcome === 'done') await panel.reload();
  }

  // The spread comes first, so a name listed after it wins over the same name in panel.
  return { ...panel, form, edit, bind, save, signIn, test, migrate, disconnect };
}
