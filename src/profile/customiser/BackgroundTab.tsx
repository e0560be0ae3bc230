/*
 * Lets the user upload or remove a background picture, tune how it is shown, and pick a preset
 * from a catalogue that can be searched. Presets and settings are written to the draft style
 * through `setStyleField`, while picking and clearing a picture go to the caller's callbacks. The
 * filter and the open state of the settings come in as `view` and leave through `onChangeView`,
 * because the panel unmounts this tab when another is chosen.
 */
import { ChevronDown, ChevronUp, Image, SlidersHorizontal, Upload } from 'lucide-react';
import { FilterField } from '../../widgets/fields/FilterField';
import { Button } from '../../widgets/kit/Button';
import { Icon } from '../../widgets/kit/Icon';
import { PROFILE_BACKGROUNDS, type ProfileBackground } from '../presets/backgrounds';
import { CUSTOM_BG_BLUR_PRESETS, CUSTOM_BG_DIM_PRESETS, CUSTOM_BG_FIT_PRESETS } from '../presets/customBackground';
import css from './BackgroundTab.module.css';
import { ChoiceGroup, Choices } from './controls/Choices';
import { Group, Note, TextButton } from './controls/Group';
import { RemoveButton, UploadButton } from './controls/PictureButtons';
import { SegmentGroup } from './controls/SegmentGroup';
import type { TabProps } from './customiserProps';

/**
 * The order here is the order of the chips. `as const` keeps the ids as literals, from which
 * `Category` is derived, so a new chip needs a row here and presets that carry its id.
 */
const CATEGORIES = [
  { id: 'all', name: 'Все' },
  { id: 'solid', name: 'Однотонные' },
  { id: 'gradient', name: 'Градиенты' },
  { id: 'pattern', name: 'Узоры' },
] as const;

/**
 * "all" is part of this union but stands for no filter: `findBackgrounds` tests for it before it
 * compares categories.
 */
type Category = (typeof CATEGORIES)[number]['id'];

/**
 * `onChangeView` takes a whole view, not a patch. Callers spread the current one first, or the
 * other fields would be lost.
 */
interface BackgroundView {
  category: Category;
  query: string;
  /**
   * Matters while the user has no picture of their own. With `user.bgUrl` set, the settings are
   * shown whatever this says and the toggle is hidden.
   */
  settingsOpen: boolean;
}

/**
 * The panel starts its state from this object, which is why it is exported. Updates make copies
 * and leave it unchanged.
 */
export const INITIAL_BACKGROUND_VIEW: BackgroundView = { category: 'all', query: '', settingsOpen: false };

interface BackgroundTabProps extends TabProps {
  view: BackgroundView;
  onChangeView: (view: BackgroundView) => void;
}

/**
 * Both conditions must hold: the category and a part of the name, compared without case. The query
 * " Sky " becomes "sky" and finds "Night sky". An empty or blank query matches any name, since
 * every string includes the empty one.
 */
function findBackgrounds(category: Category, query = ''): ProfileBackground[] {
  const wanted = query.trim().toLowerCase();
  return PROFILE_BACKGROUNDS.filter(
    (row) => (category === 'all' || row.category === category) && row.name.toLowerCase().includes(wanted),
  );
}

/**
 * The upload and remove buttons appear when the caller passes their callbacks, and removal also
 * needs an existing picture. The settings can be opened before an upload, so the look may be
 * chosen in advance.
 */
export function BackgroundTab(props: BackgroundTabProps) {
  const { user, uploadingBg, onPickBg, onClearBg, view, onChangeView } = props;
  const toggleSettings = () => onChangeView({ ...view, settingsOpen: !view.settingsOpen });

  return (
    <>
      <Group
        icon={Image}
        title="Свой фон профиля (Фото / GIF)"
        end={
          !user.bgUrl && (
            <TextButton aria-expanded={view.settingsOpen} onClick={toggleSettings}>
              <Icon of={SlidersHorizontal} size={16} />
              Настройка своего фона
              <Icon of={view.settingsOpen ? ChevronUp : ChevronDown} size={16} />
            </TextButton>
          )
        }
      >
        {onPickBg && (
          <UploadButton icon={Upload} uploading={uploadingBg} onPress={onPickBg}>
            Загрузить свой фон (Фото / GIF)
          </UploadButton>
        )}
        {user.bgUrl && onClearBg && (
          <RemoveButton uploading={uploadingBg} onPress={onClearBg}>
            Удалить свой фон
          </RemoveButton>
        )}
      </Group>
      {(user.bgUrl || view.settingsOpen) && <OwnBackgroundSettings {...props} />}
      <BackgroundCatalogue {...props} />
    </>
  );
}

/**
 * These three choices change the draft style and not the picture itself. Each writes its own
 * field, so they can be combined freely.
 */
function OwnBackgroundSettings({ draftStyle, setStyleField }: TabProps) {
  return (
    <>
      <ChoiceGroup
        label="Тонировка и затемнение"
        look="sample"
        className={css.samples}
        rows={CUSTOM_BG_DIM_PRESETS}
        value={draftStyle.customBgDim}
        onChoose={(id) => setStyleField('customBgDim', id)}
      >
        {(dim) => (
          <>
            <span className={css.dimSample}>
              <span style={dim.style} />
            </span>
            {dim.name}
          </>
        )}
      </ChoiceGroup>
      <SegmentGroup
        label="Размытие"
        rows={CUSTOM_BG_BLUR_PRESETS}
        tooltip={(blur) => `Размытие: ${blur.blurPx}px`}
        value={draftStyle.customBgBlur}
        onChoose={(id) => setStyleField('customBgBlur', id)}
      />
      <SegmentGroup
        label="Расположение"
        rows={CUSTOM_BG_FIT_PRESETS}
        value={draftStyle.customBgFit}
        onChoose={(id) => setStyleField('customBgFit', id)}
      />
    </>
  );
}

/**
 * The chosen `bgId` may be filtered out of sight. It stays in the draft, no button looks pressed,
 * and `Choices` makes the first row found its Tab stop.
 */
function BackgroundCatalogue({ draftStyle, setStyleField, view, onChangeView }: BackgroundTabProps) {
  // The list obeys both filters, but the counts on the chips come from `findBackgrounds(id)`
  // without a query. They therefore stay the same while the user types. When nothing is found, the
  // reset button clears category and query together and leaves `settingsOpen` as it was.
  const found = findBackgrounds(view.category, view.query);
  const setQuery = (query: string) => onChangeView({ ...view, query });

  return (
    <section className={css.catalogue}>
      <FilterField
        placeholder="Поиск фона по названию..."
        label="Поиск фона по названию"
        clearLabel="Очистить поиск"
        value={view.query}
        onChange={setQuery}
      />
      <div className={css.chips}>
        {CATEGORIES.map(({ id, name }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === view.category}
            onClick={() => onChangeView({ ...view, category: id })}
          >
            {name} ({findBackgrounds(id).length})
          </button>
        ))}
      </div>
      {found.length > 0 ? (
        <Choices
          label="Фоны"
          look="sample"
          className={css.samples}
          rows={found}
          value={draftStyle.bgId}
          onChoose={(id) => setStyleField('bgId', id)}
        >
          {(background) => (
            <>
              <span className={css.swatch} style={background.swatchStyle} />
              {background.name}
            </>
          )}
        </Choices>
      ) : (
        <div className={css.nothing}>
          <Note role="status">Фоны по запросу «{view.query.trim()}» не найдены</Note>
          <Button size="small" onClick={() => onChangeView({ ...view, category: 'all', query: '' })}>
            Сбросить фильтр
          </Button>
        </div>
      )}
    </section>
  );
}
