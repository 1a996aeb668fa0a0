import { Clock, File } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './export-estimate-info.module.css';

export function ExportTimeIcon() {
  return <Clock size={14} />;
}

export function ExportEstimateRow({ icon, label, value }: { icon: ReactNode; label: string; value: string }) {
  return (
    <div className={styles.row}>
      {icon}
      <span className={styles.dot} />
      <span className={styles.label}>{label}</span>
      <span className={styles.value}>{value}</span>
    </div>
  );
}

/** Shows the estimated time and size of an export. Both are already formatted. */
export function ExportEstimateInfo({ time, size }: { time?: string | undefined; size: string }) {
  return (
    <div className={styles.rows}>
      {time && <ExportEstimateRow icon={<ExportTimeIcon />} label="Estimated export time" value={time} />}
      <ExportEstimateRow icon={<File size={14} />} label="Estimated output size" value={size} />
    </div>
  );
}
