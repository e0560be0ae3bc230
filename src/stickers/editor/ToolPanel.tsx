/*
 * Shows the tool choice and, below it, the settings that fit the chosen tool: the wand's, a
 * brush's, or none. The panel holds no state. A control reports just the field it changed, the
 * parent merges that into the full settings, and the new values come back as props.
 */
import { Segments } from '../../widgets/fields/Segments';
import { Slider } from '../../widgets/fields/Slider';
import { Switch } from '../../widgets/fields/Switch';
import css from './ToolPanel.module.css';
import { isBrush, TOOL_HINTS, TOOLS, type ToolSettings } from './tools';

/**
 * The two choices stand for one boolean, `contiguous`: 'region' is true and 'color' is false.
 */
const WAND_MODES = [
  { value: 'region', label: 'Смежная область', marker: 'data-qel-bg-contiguous' },
  { value: 'color', label: 'Везде этот цвет', marker: 'data-qel-bg-global-color' },
] as const;

/**
 * Shortcuts within the slider's range of 4 to 72. The slider can also stop between them: 30
 * matches no preset.
 */
const BRUSH_PRESETS = [
  { value: 10, label: 'Мелкий' },
  { value: 22, label: 'Средний' },
  { value: 46, label: 'Крупный' },
];

interface SettingsProps {
  settings: ToolSettings;
  /**
   * Takes a partial change, so a control need not know the other settings.
   */
  onChange(change: Partial<ToolSettings>): void;
}

interface ToolPanelProps extends SettingsProps {
  /**
   * The dialog sets this when it does not show the hint below the stage itself, so the hint
   * appears once.
   */
  hasHint: boolean;
}

/** The choice of a tool, and the settings of the chosen one. */
export function ToolPanel({ settings, hasHint, onChange }: ToolPanelProps) {
  const { tool } = settings;
  return (
    <>
      <Segments
        label="Инструмент"
        segments={TOOLS}
        value={tool}
        onChange={(chosen) => onChange({ tool: chosen })}
        mark="data-qel-bg-tool"
        className={css.tools}
      />
      <div className={css.settings}>
        {tool === 'wand' && <WandSettings settings={settings} onChange={onChange} />}
        {isBrush(tool) && <BrushSettings settings={settings} onChange={onChange} />}
        {hasHint && <p className={css.hint}>{TOOL_HINTS[tool]}</p>}
      </div>
    </>
  );
}

/**
 * The tolerance set here also steers the automatic cuts, which stay on screen with other tools
 * when this slider does not.
 */
function WandSettings({ settings, onChange }: SettingsProps) {
  return (
    <>
      <p className={css.value}>
        Сила захвата цвета: <b>{settings.tolerance}</b>
      </p>
      <Segments
        label="Что удаляет палочка"
        segments={WAND_MODES}
        value={settings.contiguous ? 'region' : 'color'}
        onChange={(mode) => onChange({ contiguous: mode === 'region' })}
      />
      <Slider
        label="Сила захвата цвета"
        min={5}
        max={85}
        value={settings.tolerance}
        onChange={(tolerance) => onChange({ tolerance })}
        data-qel-bg-tolerance="true"
      />
    </>
  );
}

/**
 * Presets and slider write the same field, so moving one is reflected in the other.
 */
function BrushSettings({ settings, onChange }: SettingsProps) {
  const setSize = (brushSize: number) => onChange({ brushSize });
  return (
    <>
      <p className={css.value}>
        Размер кисти: <b>{settings.brushSize} px</b>
      </p>
      <Segments label="Готовые размеры" segments={BRUSH_PRESETS} value={settings.brushSize} onChange={setSize} />
      <Switch label="Мягкий край" checked={settings.softEdge} onChange={(softEdge) => onChange({ softEdge })} />
      <Slider
        label="Размер кисти"
        min={4}
        max={72}
        value={settings.brushSize}
        onChange={setSize}
        data-qel-bg-brush-size="true"
      />
    </>
  );
}
