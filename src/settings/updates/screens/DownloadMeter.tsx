import { ProgressBar } from '../../../widgets/kit/ProgressBar';
import css from './DownloadMeter.module.css';

/** A bar that has only just begun must be visible too. */
const MIN_PERCENT = 4;

interface DownloadMeterProps {
  status: string;
  /** Sizes or speed, at the end of the line. */
  detail?: string;
  percent: number;
}

export function DownloadMeter({ status, detail, percent }: DownloadMeterProps) {
  return (
    <div className={css.meter}>
      <div className={css.line}>
        <span>{status}</span>
        {detail && <span className={css.detail}>{detail}</span>}
      </div>
      <ProgressBar percent={Math.max(MIN_PERCENT, percent)} label="Загрузка обновления" />
    </div>
  );
}
