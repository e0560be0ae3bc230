/*
 * Shows what the server last reported about the disk: connection, account, folder, space, file
 * counts and the last error. It keeps no state and derives each part from the status, leaving out
 * parts whose data is absent. Its one action is the connection test, which comes from the shared
 * disk object.
 */
import { Cloud, CloudOff, RefreshCw } from 'lucide-react';
import type { YaDiskQuota, YaDiskStats } from '../../../protocol/cloudDisk';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { ProgressBar } from '../../widgets/kit/ProgressBar';
import { Spinner } from '../../widgets/kit/Spinner';
import { LastError, PanelHead } from '../developer/services/ServicePanel';
import css from './StatusCard.module.css';
import { countAndSize, fmtSize } from './sizes';
import type { CloudDisk } from './useCloudDisk';

/**
 * The test button waits only for a running action, not for canSave: after a failed first load it
 * must stay usable, because it is what brings the status in.
 */
export function StatusCard({ disk: { status, action, isBusy, test } }: { disk: CloudDisk }) {
  // A status that hasn't loaded becomes an empty object, so the card reads as not connected and
  // shows none of the optional parts.
  const { connected, accountLogin, folderPath, quota, stats, lastError } = status ?? {};
  const title = (
    <>
      <span>{connected ? 'Яндекс Диск подключён' : 'Яндекс Диск не подключён'}</span>{' '}
      {accountLogin && <small className={css.account}>(@{accountLogin})</small>}
    </>
  );

  // The quota conditions compare with > 0 instead of testing the number itself, because React
  // would print a bare 0 on the page. A limit of 0 also hides the space bar, which divides by it.
  return (
    <Card>
      <PanelHead icon={connected ? Cloud : CloudOff} title={title}>
        <Button
          size="small"
          icon={RefreshCw}
          className={css.test}
          data-qel-yadisk-test-btn="true"
          busy={action === 'test'}
          disabled={isBusy}
          onClick={test}
        >
          Проверить
        </Button>
      </PanelHead>
      <p>
        Холодное E2EE-хранилище: на Яндекс Диск выгружаются <b>только обычные файлы</b> (документы, архивы, вложения), а
        аватарки, стикеры, голосовые и кружки всегда остаются на быстром диске VPS.
      </p>
      {folderPath && (
        <p className={css.facts}>
          <span>Папка: {folderPath}</span>
          {quota && quota.maxFileSizeBytes > 0 && (
            <span>
              Макс. файл: {fmtSize(quota.maxFileSizeBytes)} {quota.paid ? '(Яндекс 360)' : '(бесплатный тариф)'}
            </span>
          )}
        </p>
      )}
      {quota && quota.limitBytes > 0 && <Space quota={quota} />}
      {stats && <Files stats={stats} />}
      {lastError && <LastError>Последняя ошибка: {lastError}</LastError>}
    </Card>
  );
}

/**
 * Expects limitBytes above 0, which the card checks before rendering it. With 5 GB used of 20 GB,
 * 15 GB are free and the bar stands at 25 percent.
 */
function Space({ quota: { usageBytes, limitBytes } }: { quota: YaDiskQuota }) {
  return (
    <div className={css.space}>
      <p className={css.facts}>
        <span>
          Яндекс Диск: {fmtSize(usageBytes)} / {fmtSize(limitBytes)}
        </span>
        <span>Свободно: {fmtSize(limitBytes - usageBytes)}</span>
      </p>
      <ProgressBar label="Занято на Диске" percent={(usageBytes / limitBytes) * 100} />
    </div>
  );
}

/**
 * The transfer line appears as soon as either number is above zero: 0 active and 3 queued still
 * counts as a transfer under way.
 */
function Files({ stats }: { stats: YaDiskStats }) {
  return (
    <>
      <dl className={css.tiles}>
        <div>
          <dt>На Яндекс Диске</dt>
          <dd data-qel-yadisk-cloud-stats="true">{countAndSize(stats.cloudCount, stats.cloudBytes)}</dd>
        </div>
        <div>
          <dt>Обычные на VPS</dt>
          <dd>{countAndSize(stats.localOrdinaryCount, stats.localOrdinaryBytes)}</dd>
        </div>
      </dl>
      {stats.activeOffloads + stats.queueLength > 0 && (
        <p className={css.transfers}>
          <Spinner size={16} /> Идёт фоновый перенос: активно {stats.activeOffloads}, в очереди {stats.queueLength}
        </p>
      )}
    </>
  );
}
