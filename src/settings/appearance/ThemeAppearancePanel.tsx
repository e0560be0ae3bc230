/*
 * Puts the theme cards, the font switch and the chat background one under the other. Only the font
 * is handled here; the cards and the background controls get their state from their own hooks, so
 * no section depends on another.
 */
import { Switch } from '../../widgets/fields/Switch';
import { Card } from '../../widgets/kit/Card';
import { showNotice } from '../../widgets/notices/notices';
import { useReadableFont } from '../themes/useReadableFont';
import { ChatBackgroundControls } from './ChatBackgroundControls';
import css from './ThemeAppearancePanel.module.css';
import { ThemeCards } from './ThemeCards';

interface ThemeAppearancePanelProps {
  /** Two cards in a row, however wide the window is. */
  compact?: boolean;
}

/** How the product looks on this device. Every choice takes effect and is stored at once. */
export function ThemeAppearancePanel({ compact = false }: ThemeAppearancePanelProps) {
  // The value can also change from outside: when another page clears the storage, the switch goes
  // off by itself.
  const [readable, setReadable] = useReadableFont();

  const switchFont = (on: boolean) => {
    setReadable(on);
    showNotice(on ? 'Включён стандартный читаемый шрифт' : 'Возвращён шрифт выбранной темы');
  };

  // `compact` reaches only the theme cards; the other sections get the same props in both layouts.
  return (
    <div className={css.panel}>
      <section className={css.section}>
        <header className={css.head}>
          <h3>Темы интерфейса</h3>
          <p>Выберите цветовую палитру или стиль оформления — сохраняется только на этом устройстве</p>
        </header>
        <ThemeCards compact={compact} />
      </section>
      <Card>
        <Switch
          label="Стандартный читаемый шрифт"
          hint="Заменяет декоративные шрифты и scanline-сетку на чистый Inter, сохраняя цвета темы"
          checked={readable}
          onChange={switchFont}
          data-qel-readable-font-toggle="true"
        />
      </Card>
      <ChatBackgroundControls />
    </div>
  );
}
