/*
 * Lists the sticker screens for the gallery, each in a state that is worth looking at. The
 * sessions answer `GET /packs` from fixed samples, one with packs and one without. Dialogs sit
 * behind a button that mounts them, while the picker and the studio are shown at once in boxes of
 * a set size.
 */
import { useState } from 'react';
import { showStates } from '../widgets/gallery/states';
import { Button } from '../widgets/kit/Button';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { samplePhoto } from '../widgets/testing/samplePhoto';
import { StickerBgEditorModal } from './editor/StickerBgEditorModal';
import { StickerPickerGrid } from './picker/StickerPickerGrid';
import { SaveStickerModal } from './save/SaveStickerModal';
import StickerStudio from './studio/StickerStudio';
import { PIXEL, samplePack, sessionWithPacks } from './testing/standInPacks';

/**
 * The samples cover a well-filled own pack, a subscribed one with a name too long for its row, and
 * an empty one.
 */
const packs = [
  samplePack('lake', 14, { name: 'Ладога' }),
  samplePack('long', 3, {
    name: 'Коты, которые смотрят на очень длинные названия',
    isOwned: false,
    isSubscribed: true,
  }),
  samplePack('empty', 0, { name: 'Пустой' }),
];
/**
 * The answer is a function because the body of a `Response` can be read only once; each request
 * needs a new one.
 */
const withPacks = sessionWithPacks({ 'GET /packs': () => Response.json({ packs }) });
const withoutPacks = sessionWithPacks({ 'GET /packs': () => Response.json({ packs: [] }) });

function Picker({ session = withPacks }) {
  return (
    <SessionProvider session={session}>
      <div style={{ width: 340, height: 370 }}>
        <StickerPickerGrid onSelectSticker={() => undefined} />
      </div>
    </SessionProvider>
  );
}

function Saving() {
  // Closing unmounts the dialog, so the next opening starts with new state.
  const [isOpen, setOpen] = useState(false);
  return (
    <SessionProvider session={withPacks}>
      <Button onClick={() => setOpen(true)}>Открыть</Button>
      {isOpen && <SaveStickerModal stickerUrl={PIXEL} fileName="sticker.gif" onClose={() => setOpen(false)} />}
    </SessionProvider>
  );
}

function Editing() {
  // The file doubles as the open flag: null means closed. Saving clears it as well, so the edited
  // result is dropped here.
  const [file, setFile] = useState<File | null>(null);
  const close = () => setFile(null);
  return (
    <>
      <Button onClick={async () => setFile(await samplePhoto(512, 512))}>Открыть</Button>
      {file && <StickerBgEditorModal file={file} autoCutOnOpen={false} onSave={close} onClose={close} />}
    </>
  );
}

export default showStates('Стикеры', {
  Выбор: () => <Picker />,
  'Стикеров нет': () => <Picker session={withoutPacks} />,
  // `innerWidth` is read while rendering, so resizing the window alone does not switch the layout.
  Студия: () => (
    <SessionProvider session={withPacks}>
      <div style={{ display: 'grid', height: 720 }}>
        <StickerStudio compact={innerWidth < 768} />
      </div>
    </SessionProvider>
  ),
  Сохранение: Saving,
  'Редактор фона': Editing,
});
