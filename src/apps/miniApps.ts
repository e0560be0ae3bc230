import { CirclePlay, Film, type LucideIcon, Sparkles } from 'lucide-react';
import { type LazyComponent, lazyComponent } from '../widgets/kit/lazyComponent';

export interface MiniAppProps {
  compact?: boolean;
  /** Back to the chat that the app was opened from, or else to the hub. */
  onBackToChat: () => void;
}

interface MiniApp {
  title: string;
  icon: LucideIcon;
  /** The line under the title, in each layout. */
  about: { compact: string; wide: string };
  screen: LazyComponent<MiniAppProps>;
}

/** In the order of the hub. Each is loaded when it is first opened. */
export const MINI_APPS = {
  stickers: {
    title: 'Конструктор стикеров',
    icon: Sparkles,
    about: {
      compact: 'Создавайте стикерпаки, вырезайте фон и делитесь с друзьями',
      wide: 'Создавайте свои стикерпаки с вырезанием фона',
    },
    screen: lazyComponent<MiniAppProps>(async () => (await import('../stickers/studio/StickerStudio')).default),
  },
  watch_party: {
    title: 'Кинозал',
    icon: Film,
    about: {
      compact: 'Совместный просмотр видео и прослушивание музыки',
      wide: 'Смотрите видео и слушайте музыку с друзьями',
    },
    screen: lazyComponent<MiniAppProps>(async () => (await import('../media/party/screens/WatchPartyApp')).default),
  },
  player: {
    title: 'Плеер',
    icon: CirclePlay,
    about: {
      compact: 'Медиаплеер с эквалайзером и визуализацией',
      wide: 'Музыка, видео и ссылки с настройкой звука',
    },
    screen: lazyComponent<MiniAppProps>(async () => (await import('../media/player/DevMediaPlayerLab')).default),
  },
} satisfies Record<string, MiniApp>;

export type MiniAppId = keyof typeof MINI_APPS;

export const MINI_APP_IDS = Object.keys(MINI_APPS) as MiniAppId[];
