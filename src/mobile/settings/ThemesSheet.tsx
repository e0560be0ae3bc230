/*
 * Shows the compact theme panel in a sheet that counts as open for as long as it is mounted.
 */
import { ThemeAppearancePanel } from '../../settings/appearance/ThemeAppearancePanel';
import { Sheet } from '../../widgets/panels/Sheet';

export function ThemesSheet({ onClose }: { onClose: () => void }) {
  return (
    <Sheet open onClose={onClose} title="Темы и фон чата" data-qel-theme-modal="true">
      <ThemeAppearancePanel compact />
    </Sheet>
  );
}
