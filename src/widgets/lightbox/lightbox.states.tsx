/*
 * Shows the photo viewer in several gallery states: drawn sample pictures, a long caption, a file
 * that goes on loading and one that fails. The button sets an index, and only then does the viewer
 * get its items; closing sets the index back to null, which empties the list again.
 */
import { useEffect, useState } from 'react';
import { showStates } from '../gallery/states';
import { Button } from '../kit/Button';
import { samplePhoto } from '../testing/samplePhoto';
import { type LightboxItem, MediaLightbox } from './MediaLightbox';

const SHAPES = [
  { width: 3000, height: 4000, caption: 'За пять минут до дождя' },
  {
    width: 4000,
    height: 2250,
    fileName: 'Очень длинное имя файла с берега в половине десятого вечера, почти стемнело.jpg',
  },
  { width: 1600, height: 1600, badgeEmoji: '🏆', caption: 'Первое место' },
  {
    width: 900,
    height: 2400,
    caption:
      'Лодка стоит там же, где и в прошлом году. Вода такая же тёплая, а людей ещё меньше: за весь вечер мимо проплыли двое, и те помахали нам издалека и ушли за остров.',
  },
];

function Viewing({ extra = [], start = 0 }: { extra?: LightboxItem[]; start?: number }) {
  const [photos, setPhotos] = useState<LightboxItem[]>([]);
  const [index, setIndex] = useState<number | null>(null);
  const items = extra.length > 0 ? extra : photos;

  useEffect(() => {
    const urls: string[] = [];
    const draw = async () => {
      const drawn: LightboxItem[] = [];
      for (const { width, height, ...texts } of SHAPES) {
        const url = URL.createObjectURL(await samplePhoto(width, height));
        urls.push(url);
        // The spread comes after the default name, so a shape with its own `fileName` keeps it.
        drawn.push({ fileName: 'Бухта.jpg', ...texts, url });
      }
      // Stored once, after the last picture is drawn, so the button stays disabled until all of
      // them can be stepped through.
      setPhotos(drawn);
    };
    void draw();
    return () => urls.forEach((url) => void URL.revokeObjectURL(url));
  }, []);

  return (
    <>
      <Button disabled={items.length === 0} onClick={() => setIndex(start)}>
        Открыть
      </Button>
      <MediaLightbox
        items={index === null ? [] : items}
        index={index ?? 0}
        onIndexChange={setIndex}
        onClose={() => setIndex(null)}
        onDownload={() => undefined}
      />
    </>
  );
}

/**
 * A promise that never settles holds the viewer in its loading state. With `open` present, the url
 * 'a' merely identifies the picture and isn't loaded.
 */
const never = () => new Promise<never>(() => undefined);
const broken = () => Promise.reject(new Error('gone'));

export default showStates('Просмотр фото', {
  'Несколько фото': () => <Viewing />,
  'Длинная подпись': () => <Viewing start={3} />,
  Загружается: () => <Viewing extra={[{ url: 'a', open: never }]} />,
  'Не загрузилось': () => <Viewing extra={[{ url: 'a', open: broken, caption: 'Закат' }]} />,
});
