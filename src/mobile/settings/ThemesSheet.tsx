import { ThemeAppearancePanel } from '../../settings/appearance/ThemeAppearancePanel';
import { Sheet } from '../../widgets/kit/Sheet';
import { useFrame } from '../frame';

export function ThemesSheet({ onClose }: { onClose: () => void }) {
  const { toast } = useFrame();
  return (
    <Sheet open onClose={onClose} title="Темы и фон чата" data-qel-theme-modal="true">
      <ThemeAppearancePanel compact onToast={toast} />
    </Sheet>
  );
}
