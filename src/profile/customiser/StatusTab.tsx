/*
 * Edits the avatar's position, the names, and the status text with its font and colour. Style
 * choices go through `setStyleField`, while names and text have callbacks of their own, since they
 * are separate drafts. Fonts and colours are split into groups by matching a preset's `category`
 * against the keys of two small tables. The samples are drawn with `StatusText`.
 */
import { Sparkles } from 'lucide-react';
import { TextField } from '../../widgets/fields/TextField';
import { StatusText } from '../card/StatusText';
import { AVATAR_POSITION_PRESETS, QUICK_EMOJIS, STATUS_COLORS, STATUS_FONTS } from '../presets/status';
import { ChoiceGroup } from './controls/Choices';
import { Group, TextButton } from './controls/Group';
import { UploadButton } from './controls/PictureButtons';
import { SegmentGroup } from './controls/SegmentGroup';
import type { TabProps } from './customiserProps';
import css from './StatusTab.module.css';
import { appendEmoji, MAX_STATUS_LENGTH } from './statusText';

/**
 * The keys must equal the `category` of the fonts. A font with another category would be listed
 * nowhere, and nothing here would report it.
 */
const FONT_GROUPS = { simple: 'Простые шрифты', fancy: 'Стильные и сложные шрифты' };
/**
 * The same rule holds for colours. The two tables are separate so that their labels can differ
 * under equal keys.
 */
const COLOR_GROUPS = { simple: 'Простые цвета букв', fancy: 'Сложные градиенты и неон' };

/**
 * Both font groups share `statusFontId` and both colour groups share `statusColorId`, so a choice
 * in one group releases the other. A font sample is drawn without a colour and a colour sample
 * without a font, so neither shows the final combination.
 */
export function StatusTab(props: TabProps) {
  const { draftStyle, setStyleField, onPickAvatar } = props;
  return (
    <>
      <div className={css.avatar}>
        {onPickAvatar && (
          <UploadButton icon={Sparkles} uploading={props.uploadingAvatar} onPress={onPickAvatar}>
            Аватарка (Фото / GIF)
          </UploadButton>
        )}
        <SegmentGroup
          label="Положение аватарки"
          mark="data-qel-avatar-pos"
          rows={AVATAR_POSITION_PRESETS}
          value={draftStyle.avatarPosition}
          onChoose={(id) => setStyleField('avatarPosition', id)}
        />
      </div>
      <NameFields {...props} />
      <StatusField {...props} />
      {Object.entries(FONT_GROUPS).map(([category, label]) => (
        <ChoiceGroup
          key={category}
          label={label}
          className={css.fonts}
          rows={STATUS_FONTS.filter((font) => font.category === category)}
          value={draftStyle.statusFontId}
          onChoose={(id) => setStyleField('statusFontId', id)}
        >
          {(font) => (
            <>
              <span className={css.letters}>
                <StatusText text="Аа Привет!" font={font} />
              </span>
              {font.name}
            </>
          )}
        </ChoiceGroup>
      ))}
      {Object.entries(COLOR_GROUPS).map(([category, label]) => (
        <ChoiceGroup
          key={category}
          label={label}
          look="line"
          rows={STATUS_COLORS.filter((color) => color.category === category)}
          value={draftStyle.statusColorId}
          onChoose={(id) => setStyleField('statusColorId', id)}
        >
          {(color) => (
            <>
              <span className={css.dot} style={{ background: color.swatch }} />
              <StatusText text={color.name} color={color} />
            </>
          )}
        </ChoiceGroup>
      ))}
    </>
  );
}

/**
 * A field is shown when its callback is given. Its value falls back to the saved name with `??`,
 * not `||`: a draft of "" is kept, so the user can empty the field without the old name jumping
 * back.
 */
function NameFields({ user, draftDisplayName, draftUsername, onChangeDisplayName, onChangeUsername }: TabProps) {
  // Without this, a caller that allows no renaming would get an empty `names` box in the layout.
  if (!onChangeDisplayName && !onChangeUsername) return null;
  return (
    <div className={css.names}>
      {onChangeDisplayName && (
        <Group title="Имя (ник)">
          <TextField
            data-qel-customizer-displayname="true"
            aria-label="Имя (ник)"
            placeholder="Ваше имя (ник)"
            dir="auto"
            autoComplete="off"
            value={draftDisplayName ?? user.displayName}
            onChange={onChangeDisplayName}
          />
        </Group>
      )}
      {onChangeUsername && (
        <Group title="Уникальный @username">
          <TextField
            data-qel-customizer-username="true"
            aria-label="Уникальный @username"
            placeholder="username"
            prefix="@"
            autoComplete="off"
            spellCheck={false}
            value={draftUsername ?? user.username}
            onChange={onChangeUsername}
          />
        </Group>
      )}
    </div>
  );
}

/**
 * The text is fully controlled: typing, the clear button and the emoji buttons all report through
 * `onChange`, and the field shows what comes back. An empty text also hides the clear button.
 */
function StatusField({ draftStatusText: text, onChangeStatusText: onChange }: TabProps) {
  // `length` counts UTF-16 units, so "Hi 😀" counts as 5, not 4. The native `maxLength` counts the
  // same way but restrains typing, not values set by code, which is why the emoji buttons go
  // through `appendEmoji`.
  return (
    <Group title="Текст статуса" end={`${text.length}/${MAX_STATUS_LENGTH}`}>
      <TextField
        aria-label="Текст статуса"
        placeholder="Например: сейчас в пути..."
        dir="auto"
        maxLength={MAX_STATUS_LENGTH}
        value={text}
        onChange={onChange}
        suffix={
          text && (
            <TextButton className={css.clear} onClick={() => onChange('')}>
              Очистить
            </TextButton>
          )
        }
      />
      <div className={css.emojis}>
        {QUICK_EMOJIS.map((emoji) => (
          <button key={emoji} type="button" onClick={() => onChange(appendEmoji(text, emoji))}>
            {emoji}
          </button>
        ))}
      </div>
    </Group>
  );
}
