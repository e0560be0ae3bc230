export const KIB = 1024;
export const MIB = 1024 ** 2;

const UNITS = [
  { bytes: 1024 ** 4, name: 'ТБ', decimals: 2 },
  { bytes: 1024 ** 3, name: 'ГБ', decimals: 2 },
  { bytes: MIB, name: 'МБ', decimals: 1 },
  { bytes: KIB, name: 'КБ', decimals: 0 },
];

/** Unlike the sizes in a chat, a larger unit has more decimals, and zeros stay: "5.50 ГБ". */
export function fmtSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return '0 Б';
  const unit = UNITS.find((candidate) => bytes >= candidate.bytes);
  return unit ? `${(bytes / unit.bytes).toFixed(unit.decimals)} ${unit.name}` : `${Math.round(bytes)} Б`;
}

export function countAndSize(count = 0, bytes = 0): string {
  return `${count} шт • ${fmtSize(bytes)}`;
}
