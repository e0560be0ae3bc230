/*
 * Lays out the developer panel for the cloud disk: status, last message, actions for a connected
 * disk, instructions and the settings form. One call of useCloudDisk holds the state, and the
 * sections that need it receive the same disk object, so an action started in one of them is seen
 * as busy in the others. Saving goes through the panel's onSave, while the remaining actions are
 * called straight from their buttons.
 */
import { CloudUpload, LogIn, Save, Unplug } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../widgets/kit/Button';
import { ConfirmDialog } from '../../widgets/panels/ConfirmDialog';
import { ActionBar, MessageLine, PanelLoading, ServicePanel } from '../developer/services/ServicePanel';
import css from './DevYaDiskPanel.module.css';
import { DiskFields } from './DiskFields';
import { HowToConnect } from './HowToConnect';
import { StatusCard } from './StatusCard';
import { countAndSize } from './sizes';
import { type CloudDisk, useCloudDisk } from './useCloudDisk';

export default function DevYaDiskPanel() {
  // Call the hook only here and pass the result down; a second call in a section would have its
  // own form and its own running action.
  const disk = useCloudDisk();
  const { status, action, canSave } = disk;

  // Must stay below the hook call, because React needs the same hooks to run on each render.
  if (disk.loading) return <PanelLoading>Загрузка состояния Яндекс Диска...</PanelLoading>;
  // Signing in is held back by canSave as well, since it may first have to save typed client keys.
  // Without a loaded status, the hint points to the test button, which is the way to get one.
  return (
    <ServicePanel data-qel-dev-yadisk-panel="true" onSave={disk.save}>
      <StatusCard disk={disk} />
      <MessageLine message={disk.message} />
      {status?.connected && <ConnectedActions disk={disk} />}
      <HowToConnect callbackUrl={status?.callbackUrl} />
      <DiskFields disk={disk} />
      <ActionBar hint={!status && <p>Настройки не загружены: нажмите «Проверить», чтобы загрузить их</p>}>
        <Button
          type="submit"
          look="primary"
          icon={Save}
          data-qel-yadisk-save-btn="true"
          busy={action === 'save'}
          disabled={!canSave}
        >
          Сохранить
        </Button>
        <Button
          icon={LogIn}
          data-qel-yadisk-oauth-btn="true"
          busy={action === 'oauth'}
          disabled={!canSave}
          onClick={disk.signIn}
        >
          Войти через Яндекс ID
        </Button>
      </ActionBar>
    </ServicePanel>
  );
}

/**
 * Moving files depends on status.enabled, the setting the server reported, so turning on the
 * switch in the form is not enough until it is saved. Disconnecting needs only that nothing else
 * is running.
 */
function ConnectedActions({ disk: { status, action, isBusy, migrate, disconnect } }: { disk: CloudDisk }) {
  const [isAsking, setIsAsking] = useState(false);
  // Missing statistics are passed on as undefined and come out as zero files and zero bytes.
  const eligible = countAndSize(status?.stats?.localEligibleCount, status?.stats?.localEligibleBytes);
  // Closes the question before the request starts, so that progress and a failure appear on the
  // panel and not behind the dialog.
  const confirm = () => {
    setIsAsking(false);
    void disconnect();
  };

  return (
    <div className={css.actions}>
      <Button
        icon={CloudUpload}
        data-qel-yadisk-migrate-btn="true"
        busy={action === 'migrate'}
        disabled={isBusy || !status?.enabled}
        onClick={migrate}
      >
        <span>
          Перенести на Диск <span className={css.amount}>({eligible})</span>
        </span>
      </Button>
      <Button
        look="danger"
        icon={Unplug}
        data-qel-yadisk-disconnect-btn="true"
        busy={action === 'disconnect'}
        disabled={isBusy}
        onClick={() => setIsAsking(true)}
      >
        Отключить
      </Button>
      <ConfirmDialog
        danger
        open={isAsking}
        title="Отключить Яндекс Диск?"
        description="Уже выгруженные файлы останутся на Диске, но станут недоступны до повторного подключения."
        confirmLabel="Отключить"
        onConfirm={confirm}
        onCancel={() => setIsAsking(false)}
      />
    </div>
  );
}
