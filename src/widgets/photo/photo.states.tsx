/*
 * Shows the photo editor in the gallery with pictures of different shapes, a long caption and a
 * file that is no picture. Each state makes its file only when the button is pressed and hands it
 * to the editor. What comes back is shown below the button with its name and size, and the file is
 * set to null again.
 */
import { useEffect, useState } from 'react';
import { showStates } from '../gallery/states';
import { Button } from '../kit/Button';
import { samplePhoto } from '../testing/samplePhoto';
import { PhotoEditorModal } from './PhotoEditorModal';

function Editing({ choose, caption = '' }: { choose: () => Promise<File>; caption?: string }) {
  const [file, setFile] = useState<File | null>(null);
  const [sent, setSent] = useState<{ url: string; text: string } | null>(null);
  const send = (edited: File, text: string) => {
    setSent({ url: URL.createObjectURL(edited), text: `${edited.name}, ${edited.size} Б. ${text}` });
    setFile(null);
  };
  // The cleanup holds the address of its own run, so a picture is released only when another
  // replaces it or the state goes away.
  useEffect(() => (sent ? () => URL.revokeObjectURL(sent.url) : undefined), [sent]);

  return (
    <>
      <Button onClick={async () => setFile(await choose())}>Редактировать</Button>
      {sent && <img src={sent.url} alt="Отправлено" style={{ display: 'block', maxWidth: '100%' }} />}
      {sent?.text}
      <PhotoEditorModal file={file} initialCaption={caption} onCancel={() => setFile(null)} onConfirm={send} />
    </>
  );
}

export default showStates('Редактор фото', {
  'Фото с телефона': () => <Editing choose={() => samplePhoto(3000, 4000)} />,
  'Широкое, с длинной подписью': () => (
    <Editing
      choose={() => samplePhoto(4000, 2250)}
      caption="Сняли, когда уже почти стемнело: лодка стоит там же, где и в прошлом году, и вода такая же тёплая"
    />
  ),
  'Узкая полоска': () => <Editing choose={() => samplePhoto(300, 1600, 'Полоска.png', 'image/png')} />,
  'Не открывается': () => <Editing choose={async () => new File(['?'], 'Письмо.jpg', { type: 'image/jpeg' })} />,
});
