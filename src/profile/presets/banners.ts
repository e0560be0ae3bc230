import { glow, linear, oval } from './gradientCss';
import type { Preset } from './preset';

export type BannerOverlayKind = 'mountains' | 'stars' | 'grid' | 'waves';

export interface BannerPreset extends Preset {
  style: { background: string };
  svgOverlay?: BannerOverlayKind;
}

/** A circle on a 16:9 banner; the radius is in percent of the height. */
const disc = (x: number, y: number, radius: number, stops: string) => oval(x, y, (radius * 9) / 16, radius, stops);

/** Layers are listed from the top down. */
function banner(id: string, name: string, svgOverlay: BannerOverlayKind | null, layers: string[]): BannerPreset {
  return { id, name, style: { background: layers.join(', ') }, ...(svgOverlay && { svgOverlay }) };
}

/**
 * One linear gradient, at most two glows and one of four drawings. A soft glow is light; a glow with a hard stop is a
 * body. The idea keeps out of the lower left, where the avatar stands, and out of the shaded foot.
 */
export const BANNER_PRESETS = [
  // Dusk behind the ridges.
  banner('banner-mist', 'Туманные горы', 'mountains', [linear(180, '#432b5e, #2b3c6b 38%, #162447 72%, #0a1226')]),
  // Two far clouds of gas.
  banner('banner-cosmos', 'Глубокий космос', 'stars', [
    glow(75, 30, '#ec489973, #0000 45%'),
    glow(22, 55, '#38bdf86b, #0000 48%'),
    linear(135, '#130b2c, #09132e 55%, #06182c'),
  ]),
  // The first glow is dark and very wide: the ground, behind which the second one sets.
  banner('banner-cyber', 'Синтвейв-горизонт', 'grid', [
    oval(50, 102, 400, 42, '#10052b 70%, #3d0d5e 97%, #ff7ad0 99%, #0000'),
    disc(50, 52, 80, '#ffe07a, #ffa45c 24%, #ff4f9a 40%, #ff3ca05c 40.6%, #0000'),
    linear(180, '#150838, #521269 42%, #d9337f 62%'),
  ]),
  // The rim of a huge ellipse, sharp below and soft above, is a curtain of light.
  banner('banner-aurora', 'Северное сияние', 'waves', [
    oval(96, 136, 150, 150, '#0000 56.5%, #96ffcdd9 59.5%, #1ee19685 63.5%, #1496aa42 72%, #0000 86%'),
    oval(74, 122, 130, 130, '#0000 70%, #e26eff80 75%, #7846f047 83%, #0000 98%'),
    linear(180, '#03071a, #051c33 60%, #04141f'),
  ]),
  // Three neon colours and nothing else.
  banner('banner-sunset', 'Неоновый рассвет', 'waves', [linear(125, '#f43f5e, #a855f7 48%, #2563eb')]),
  // Columns of code fall into the dark.
  banner('banner-matrix', 'Изумрудный код', 'grid', [
    oval(30, 110, 110, 105, '#010a05 35%, #0000'),
    linear(
      90,
      '#02140a 9%, #16a34a 9% 10%, #02140a 10% 21%, #0d6b32 21% 23%, #02140a 23% 36%, #22c55e 36% 37%, #02140a 37% 47%, #0d6b32 47% 48%, #02140a 48% 58%, #4ade80 58% 60%, #02140a 60% 66%, #15803d 66% 67%, #02140a 67% 77%, #bbf7d0 77% 78%, #02140a 78% 84%, #16a34a 84% 86%, #02140a 86% 94%, #22c55e 94% 95%, #02140a 95%',
    ),
  ]),
  // A polished amber in a gold setting.
  banner('banner-gold', 'Королевский янтарь', 'stars', [
    oval(64, 30, 6, 7, '#fff8dce6, #0000'),
    oval(68, 42, 40, 56, '#ffc53d, #e07b0a 26%, #7a2e04 43%, #ffe9a3 44% 46%, #9a6410 48%, #f59e0b40 49%, #0000'),
    linear(135, '#170c03, #3a1f05 65%, #1a0d03'),
  ]),
  // Open water.
  banner('banner-minimal', 'QEL Океан', null, [linear(135, '#0d3a7a, #0a2048 55%, #061022')]),
  // Towers with neon edges stand in the glow of the street.
  banner('banner-cyber-tokyo', 'Кибер-Токио', 'grid', [
    oval(55, 92, 75, 62, '#ff2d95b3, #7c1fd14d 55%, #0000'),
    linear(
      90,
      '#0a0620 12%, #2b1466 12% 19%, #0d0828 19% 34%, #22d3ee 34% 34.6%, #34177a 34.6% 44%, #070418 44% 62%, #ff4fb0 62% 62.8%, #3d1a85 62.8% 68%, #100a30 68% 81%, #fde047 81% 81.4%, #24105a 81.4% 88%, #070418 88%',
    ),
  ]),
  // A dark bough crosses the evening sky under a cloud of blossom.
  banner('banner-sakura-dusk', 'Сумерки сакуры', 'waves', [
    oval(84, 14, 36, 34, '#ffe0eef2, #f9a8cfd9 40%, #f472b666 70%, #0000'),
    oval(104, -36, 78, 80, '#0000 94%, #2a1230 94.6% 97.4%, #0000 98%'),
    linear(180, '#2b2160, #6b3a82 45%, #e08a96 75%, #3a1f4a'),
  ]),
  // A cold sun inside its halo.
  banner('banner-arctic-peaks', 'Арктические пики', 'mountains', [
    disc(64, 32, 60, '#fff 7%, #ffffff80 10%, #ffffff0d 30% 43%, #ffffffa6 47%, #ffffff1a 53%, #0000 80%'),
    linear(180, '#2f74b5, #8cc6ea 42%, #eaf7ff 68%, #5d93bd'),
  ]),
  // The earth's shadow creeps over a red moon.
  banner('banner-blood-eclipse', 'Кровавое затмение', 'stars', [
    disc(63, 34, 36, '#0d0307 55%, #0d0307b3 78%, #0000'),
    disc(70, 44, 70, '#b3151f, #e0381f 36%, #ff8a5c 47.4%, #be123c4d 48.2%, #0000'),
    linear(180, '#0a0206, #1f050c'),
  ]),
  // Green light between two cliffs.
  banner('banner-emerald-fjord', 'Изумрудный фьорд', 'mountains', [
    oval(-4, 84, 48, 118, '#03140f 70%, #0a3b2b 99.3%, #0000'),
    oval(106, 90, 42, 130, '#020f0c 65%, #0c4a35 99.3%, #0000'),
    linear(180, '#d6f7df, #5fd6a4 38%, #109c78 62%, #04382f'),
  ]),
  // A ragged shell of gas around nothing.
  banner('banner-void-nebula', 'Туманность Бездны', 'stars', [
    oval(66, 44, 27, 36, '#020108 42%, #1d4ed880 62%, #5eead4a6 74%, #0000'),
    oval(62, 42, 46, 58, '#0000 36%, #c026d3b3 58%, #6d28d959 76%, #0000'),
    linear(135, '#05030f, #0d0724'),
  ]),
  // A loop of plasma leaves the edge of the sun.
  banner('banner-solar-flare', 'Солнечная вспышка', 'waves', [
    disc(112, 60, 130, '#fff7c2 20%, #ffc531 40%, #ff7a12 51%, #ff3d0080 52.5%, #0000'),
    oval(72, 38, 26, 30, '#0000 58%, #ff4d1a80 70%, #ffd27a 76%, #ff4d1a66 83%, #0000'),
    linear(90, '#14030a, #4a0c08'),
  ]),
  // A sun cut by blinds, in the colours of an old screen.
  banner('banner-vapor-dream', 'Вейпорвейв сон', 'grid', [
    linear(
      180,
      '#0000 38%, #c98cf0 38% 40%, #0000 40% 47%, #b49af2 47% 50.5%, #0000 50.5% 56%, #9aabf2 56% 61%, #0000 61% 65%, #63e6e2 65%, #2a4a9c',
    ),
    disc(66, 42, 230, '#fffbc2, #ffe3a8 8%, #ff8fcf 14.8%, #d27cf0 15.1%, #6f6be8 55%, #4fd0e8'),
  ]),
  // No glow at all: paired stops break one gradient into polished faces.
  banner('banner-obsidian-steel', 'Обсидиан и сталь', 'grid', [
    linear(
      118,
      '#05060a, #171b24 34%, #07080d 34.2%, #2a313e 55%, #d5dde8 55.3%, #7c8899 56.2%, #39424f 70%, #0a0c11 70.2%, #1d222c 86%, #08090d 86.2%, #11141b',
    ),
  ]),
  // Crystal faces, seen through the mouth of a cave.
  banner('banner-amethyst-cave', 'Аметистовый грот', 'mountains', [
    oval(58, 78, 40, 72, '#0000 72%, #2a0f4d 80% 88%, #170830 89% 99%, #0c041c'),
    linear(
      72,
      '#4c1d95 30%, #a855f7 41%, #5b21b6 41.2%, #e9d5ff 52%, #7e22ce 52.2%, #c084fc 61%, #4c1d95 61.2%, #d8b4fe 72%, #6b21a8 72.2%',
    ),
  ]),
  // Daylight gives out; far below, something carries a lamp.
  banner('banner-ocean-abyss', 'Марианская впадина', 'waves', [
    disc(76, 60, 16, '#eaffff 7%, #5eead499 14%, #0000'),
    oval(46, -12, 20, 92, '#9be7ffcc, #1d8fd166 45%, #0000'),
    linear(180, '#07406e, #031a38 32%, #01060f 66%'),
  ]),
  // A flat disc on pale paper; the ridges cut into it.
  banner('banner-crimson-samurai', 'Багровый самурай', 'mountains', [
    disc(66, 34, 28, '#c81628f5 98.5%, #0000'),
    linear(180, '#f3e6cf, #efcfae 40%, #de8a72 60%, #9c2733 78%, #3a0a14'),
  ]),
  // Neon light falls between two huge leaves.
  banner('banner-neon-jungle', 'Неоновые джунгли', 'waves', [
    oval(104, -8, 50, 56, '#031a10 50%, #0b6b38 96%, #9dff5c 98.5%, #0000'),
    oval(100, 96, 56, 50, '#02161a 50%, #08585c 96%, #4ff0ff 98.5%, #0000'),
    linear(100, '#02120c 8%, #0a3d26 20%, #02120c 21%, #0d5230 34%, #041c14 35%, #5c1466 58%, #ff3db8 92%'),
  ]),
  // A thin gold crescent over a gilded rule.
  banner('banner-midnight-paris', 'Полночный шик', 'stars', [
    disc(75.5, 27, 17, '#0b1030 97%, #0000'),
    disc(73, 31, 19, '#f5d98b 97%, #0000'),
    linear(180, '#0b1030 50%, #1c1c4d 62%, #d4af5a 62% 62.6%, #0a0c24 62.6% 65%, #8a7040 65% 65.4%, #070818 65.4%'),
  ]),
  // Waves leave a point on a line.
  banner('banner-cobalt-pulse', 'Кобальтовый импульс', 'grid', [
    disc(
      64,
      42,
      100,
      '#fff 2%, #60a5fa 5%, #0000 12%, #60a5fae6 20%, #0000 21%, #3b82f6b3 39%, #0000 40%, #3b82f680 64%, #0000 65%, #2563eb59 98%, #0000',
    ),
    linear(180, '#050f3a, #0b2a8a 41.4%, #9cc7ff 42%, #0b2a8a 42.6%, #040a28'),
  ]),
  // A planet cut open, shell by shell.
  banner('banner-magma-core', 'Ядро магмы', 'mountains', [
    disc(
      60,
      62,
      78,
      '#fffbe0 9%, #ffd23f 24%, #ff9614 25%, #f2600c 45%, #c2300a 46%, #8c1a08 68%, #4a0f08 69%, #2e0c08 88%, #ff6a1f 89%, #0000 91%',
    ),
    linear(180, '#0a0505, #1c0806'),
  ]),
  // Glints on a pane that frost closes in on.
  banner('banner-frost-mirror', 'Ледяное зеркало', 'waves', [
    oval(52, 42, 62, 72, '#0000 55%, #e8f7ff80 82%, #f5fcffe6'),
    linear(
      125,
      '#1d4f7a, #4a8fbd 40%, #d5f0ff 40.3% 47%, #559ac6 47.3% 51%, #bfe6fa 51.3% 53%, #4f93c0 53.3%, #1a456e',
    ),
  ]),
  // A film of spectral colours over the dark.
  banner('banner-holo-prism', 'Голограмма', 'grid', [
    linear(120, '#38bdf87a, #a855f77a 38%, #f472b67a 72%, #34d3996b'),
    linear(180, '#0f172a, #090d1a'),
  ]),
  // Warning stripes in amber smog.
  banner('banner-cyber-amber', 'Янтарный киберпанк', 'grid', [
    oval(20, 30, 60, 80, '#f59e0b59, #0000'),
    linear(
      120,
      '#140c02, #1c1103 56%, #fbbf24 56.2% 61%, #140c02 61.2% 66%, #f5a80b 66.2% 71%, #140c02 71.2% 76%, #d9860a 76.2% 81%, #140c02 81.2% 86%, #a86208 86.2% 91%, #140c02 91.2%',
    ),
  ]),
  // A slanted band with a dark seam; a glow on the seam is the galaxy's core.
  banner('banner-galactic-rift', 'Галактический разлом', 'stars', [
    oval(62, 40, 34, 40, '#ffd6f06b, #0000'),
    linear(158, '#060720 14%, #2b1a72 36%, #c455c9 46.5%, #120a33 49% 50%, #38a7e8 53%, #17307c 63%, #050a1e 86%'),
  ]),
  // Two gusts cross a pale sky.
  banner('banner-mint-breeze', 'Мятный бриз', 'waves', [
    oval(20, -34, 90, 78, '#0000 82%, #ffffff99 96%, #0000 97%'),
    oval(86, 112, 84, 84, '#0000 80%, #ffffffb3 95%, #0000 96%'),
    linear(150, '#b9f5dc, #4fd1b0 50%, #128a86'),
  ]),
  // Petals close around a bud, each a little off centre.
  banner('banner-velvet-rose', 'Бархатная роза', 'waves', [
    disc(71, 36, 30, '#3d0416 12%, #e8386d 30%, #5c0722 32%, #d92a60 62%, #4d061d 64%, #c41f54 98%, #0000'),
    disc(66, 46, 78, '#4a051b 32%, #b3194a 54%, #3d0416 55%, #8f123b 76%, #2e0311 77%, #660c2a 99%, #0000'),
    linear(135, '#14020a, #2a0412'),
  ]),
  // Two crests, lit along their edges.
  banner('banner-copper-dune', 'Медные дюны', 'mountains', [
    oval(92, 104, 70, 68, '#3d1708 55%, #a8501f 90%, #f7b06b 99.3%, #0000'),
    oval(14, 96, 66, 70, '#5c260e 50%, #c46a2e 92%, #ffd09a 99.3%, #0000'),
    linear(180, '#33182a, #a3503a 30%, #f0a868 55%'),
  ]),
  // A bolt falls from a heavy cloud.
  banner('banner-indigo-storm', 'Индиго шторм', 'waves', [
    oval(74, -2, 44, 36, '#0e0c2e 55%, #37338f 93%, #0000'),
    oval(26, -6, 46, 46, '#0a0924 55%, #28256e 93%, #0000'),
    linear(106, '#0d0b30 20%, #3730a3 57%, #8b93f8 61.4%, #fff 62%, #8b93f8 62.6%, #3730a3 67%, #0f0d38'),
  ]),
  // Bubbles rise from a glowing liquid.
  banner('banner-toxic-lab', 'Токсичная лаборатория', 'grid', [
    disc(68, 27, 15, '#a3e6351a 60%, #bef264b3 90%, #ecfccb 95%, #0000'),
    disc(81, 52, 8, '#ecfccb33 55%, #f7fee7 92%, #0000'),
    linear(180, '#060d04, #1c3608 51%, #e4ff7a 52%, #84cc16 55%, #2f5a0c 80%, #102406'),
  ]),
  // A pearl rises in a sky of nacre.
  banner('banner-pearl-dawn', 'Жемчужный рассвет', 'waves', [
    disc(63, 31, 13, '#fff 15%, #0000'),
    disc(66, 40, 46, '#fff4f0, #efdbe8 30%, #b9b0d6 47%, #fff8ee 50%, #fff3e680 51%, #0000'),
    linear(165, '#8fa6d1, #d3b8dc 35%, #f7cfc6 60%, #8fb7c4'),
  ]),
  // Star trails turn around the pole.
  banner('banner-starlight-ridge', 'Звёздный хребет', 'mountains', [
    disc(
      68,
      20,
      120,
      '#fff 1%, #0000 2% 10%, #c7d2feb3 10.5%, #0000 11.2% 19%, #fde68a99 19.5%, #0000 20.2% 26%, #c7d2fe80 26.5%, #0000 27.2% 39%, #a5f3fc80 39.5%, #0000 40.2% 48%, #c7d2fe59 48.5%, #0000 49.2% 64%, #fde68a4d 64.5%, #0000 65.2% 82%, #c7d2fe40 82.5%, #0000 83.2%',
    ),
    linear(180, '#060a26, #1a2a6b 50%, #5a6fc0 72%, #0a1030'),
  ]),
  // Seen from above: sand, a line of foam, then water that deepens.
  banner('banner-turquoise-lagoon', 'Бирюзовая лагуна', 'waves', [
    oval(100, -14, 78, 115, '#f6e6c2 36%, #e3cd9f 45%, #fffffff2 47%, #b0f5e2d9 50%, #40e0d080 68%, #0000'),
    linear(235, '#1cc5c0 25%, #0b86a8 62%, #073b66'),
  ]),
  // A drop hangs over its own rings.
  banner('banner-magenta-surge', 'Пурпурный всплеск', 'grid', [
    disc(62, 24, 6, '#fff, #ff8ae2 55%, #e11dbb 90%, #0000'),
    oval(
      62,
      56,
      52,
      22,
      '#ffd0f5, #ff3dcf 12%, #0000 24%, #ff5fd8 36%, #0000 41%, #e62ec4cc 62%, #0000 67%, #c026d399 94%, #0000',
    ),
    linear(180, '#1c0428, #6b0a66 56%, #26052f'),
  ]),
  // A shield hangs before a colonnade.
  banner('banner-bronze-empire', 'Бронзовая империя', 'stars', [
    disc(
      70,
      42,
      33,
      '#ffe2ad, #a8692a 19%, #3d220c 22%, #b87a36 25%, #7a4a1c 70%, #e8b56b 73%, #4a2a10 77%, #c98d45 96%, #1c1006 98%, #0000',
    ),
    linear(
      90,
      '#120a04 4%, #5c3a18 9%, #24150a 15%, #120a04 15% 24%, #6b441c 29%, #24150a 35%, #120a04 35% 44%, #6b441c 49%, #24150a 55%, #120a04 55% 84%, #5c3a18 89%, #24150a 95%, #120a04 95%',
    ),
  ]),
  // Dark trunks against a cold dawn.
  banner('banner-northern-pine', 'Северная тайга', 'mountains', [
    linear(
      91,
      '#0000 8%, #04140f 8.2% 12%, #0000 12.2% 25%, #0a281f99 25.2% 26.6%, #0000 26.8% 38%, #061c15 38.2% 40.6%, #0000 40.8% 53%, #0a281f80 53.2% 54.2%, #0000 54.4% 69%, #04140f 69.2% 74%, #0000 74.2% 82%, #0a281fb3 82.2% 84%, #0000 84.2% 92%, #061c15 92.2% 95%, #0000 95.2%',
    ),
    oval(60, 58, 90, 95, '#f5e9b8, #7fb89a 24%, #1f5c50 58%, #08241f'),
  ]),
  // A spark jumps between two charged spheres.
  banner('banner-electric-violet', 'Электро-фиолет', 'grid', [
    disc(38, 42, 30, '#fff 12%, #c4a5ff 30%, #7c3aed 40%, #7c3aed59 42%, #0000'),
    disc(86, 42, 44, '#fff 12%, #e9a5ff 30%, #a21caf 40%, #c026d359 42%, #0000'),
    linear(180, '#0c0420, #2e0f6b 36%, #9d6bff 41%, #fff 42%, #9d6bff 43%, #2e0f6b 48%, #0c0420'),
  ]),
  // Ribbed domes of coral in sunlit water.
  banner('banner-coral-reef', 'Коралловый риф', 'waves', [
    disc(
      84,
      78,
      50,
      '#ffb199 18%, #e8505b 20%, #ff9a85 38%, #de4558 40%, #ff8a78 58%, #d13d57 60%, #ff7d70 78%, #c43556 80%, #ff7a6e 98%, #0000',
    ),
    disc(54, 80, 34, '#ffe29a 28%, #e89a3c 31%, #ffd27a 60%, #de8a35 63%, #ffc866 97%, #0000'),
    linear(170, '#6ee7e0, #1199c4 40%, #0a4a8a'),
  ]),
  // Lanes of dust hide the light behind them.
  banner('banner-dark-nebula', 'Тёмная туманность', 'stars', [
    oval(40, 56, 70, 20, '#050308 35%, #050308b3 62%, #0000'),
    oval(88, 22, 44, 11, '#050308f2 25%, #0000'),
    linear(200, '#1a0a24, #8a2a4d 22%, #e07a66 34%, #5c1a45 52%, #08050f 78%'),
  ]),
  // A strip of cool water under a burning sky.
  banner('banner-sunset-oasis', 'Закатный оазис', 'mountains', [
    oval(64, 53, 30, 4, '#b8fff0, #14c8c0 60%, #0b7f86 92%, #0000'),
    oval(64, 50, 34, 36, '#fff3c4, #ffc46b80 35%, #0000'),
    linear(180, '#5c1f5c, #e0503f 28%, #ffb057 48%, #b3602a 48.5%, #5c2a14'),
  ]),
  // Two rings lock into each other.
  banner('banner-cyber-grid-blue', 'Синхро-сетка', 'grid', [
    disc(55, 42, 34, '#38bdf81a 76%, #38bdf866 82%, #e0f7ff 85%, #38bdf866 88%, #0000'),
    disc(73, 42, 34, '#3b82f626 76%, #3b82f680 82%, #93b4ff 85%, #3b82f680 88%, #0000'),
    linear(180, '#030b1f, #08275c 70%, #04122e'),
  ]),
  // The folds of a stage curtain under a spotlight.
  banner('banner-ruby-velvet', 'Рубиновый бархат', 'stars', [
    oval(62, 36, 62, 85, '#ff5c7a33, #0000 35%, #12010699'),
    linear(
      92,
      '#3d0410, #a30f2e 8%, #42040f 15%, #b8122f 26%, #4a0512 32%, #c91838 44%, #520614 52%, #e01e40 62%, #5c0716 69%, #c41535 79%, #42040f 86%, #a30f2e 95%, #3d0410',
    ),
  ]),
  // The sun comes up over a slope of blue ice.
  banner('banner-glacier-dawn', 'Рассвет на леднике', 'mountains', [
    disc(57, 33, 40, '#fff 6%, #ffe3b3cc 12%, #ffb08a40 45%, #0000'),
    linear(
      162,
      '#4a4a94, #e08aa8 26%, #ffd3a8 42%, #f2fcff 42.3%, #8fd6f0 50%, #c9f0fc 50.3%, #3f9fd1 62%, #86cdea 62.3%, #14507f 85%',
    ),
  ]),
  // A carved ring of jade.
  banner('banner-deep-jade', 'Глубокий нефрит', 'waves', [
    oval(62, 22, 10, 9, '#e6fff080, #0000'),
    disc(68, 42, 36, '#0000 29%, #0a4a33 31%, #5fd6a0 38%, #1f9e6b 58%, #147a52 84%, #7fe6b5 94%, #063524 98%, #0000'),
    linear(140, '#02120d, #07332a 60%, #031a14'),
  ]),
  // Two neon tubes bent into an arch.
  banner('banner-neon-lavender', 'Неоновая лаванда', 'stars', [
    oval(
      66,
      84,
      26,
      72,
      '#0000 52%, #e879f94d 62%, #fbd5ff 64% 65%, #e879f94d 67%, #a78bfa59 82%, #f0eaff 84% 85.5%, #a78bfa66 88%, #0000',
    ),
    linear(180, '#1a1240, #3b2a80 70%, #6d55c4 82%, #1a1240'),
  ]),
  // A black disc, a thin white edge, a long warm fall-off; the first glow is the last bead of sun.
  banner('banner-solar-eclipse', 'Кольцо затмения', 'stars', [
    glow(76.5, 27, '#fff 0.8%, #ffe2aa8c 3%, #0000 13%'),
    disc(67, 44, 80, '#040409 29.5%, #fff4dcf2 30.2%, #fbaa4680 34%, #be502833 52%, #0000'),
    linear(180, '#06060f, #161021'),
  ]),
  // A lollipop on its stick.
  banner('banner-cyber-candy', 'Кибер-леденец', 'grid', [
    disc(68, 34, 27, '#fff 12%, #ff3d9e 14% 30%, #fff 32% 42%, #22d3ee 44% 60%, #fff 62% 72%, #ff3d9e 74% 97%, #0000'),
    oval(68, 80, 0.9, 60, '#fff 85%, #0000'),
    linear(135, '#6d28d9 25%, #8b3df0 25.2% 45%, #5b21b6 45.2% 65%, #7c35e6 65.2% 85%, #4c1d95 85.2%'),
  ]),
  // Smoke drifts over a line of embers.
  banner('banner-ash-horizon', 'Пепельный горизонт', 'mountains', [
    oval(80, 20, 70, 12, '#1a1a1de6, #26262a80 55%, #0000'),
    oval(66, 54, 40, 9, '#ff8a3dcc, #c2410c4d 50%, #0000'),
    linear(180, '#3d3d43, #8f8d8c 42%, #a89c92 53%, #ff6a2b 55%, #2a2220 57%, #111113'),
  ]),
  // Two swells with foam on their crests.
  banner('banner-sapphire-wave', 'Сапфировая волна', 'waves', [
    oval(108, -30, 78, 104, '#0000 84%, #e0f0ffcc 85%, #3b82f6b3 88%, #1d4ed866 94%, #0000'),
    oval(6, -40, 96, 100, '#0000 78%, #f0f9ff 79%, #60a5fa 82%, #2554d6 92%, #12308f'),
    linear(180, '#040a26, #0c1f66'),
  ]),
  // Street light falls through blinds.
  banner('banner-plum-noir', 'Сливовый нуар', 'stars', [
    oval(68, 38, 42, 66, '#0000 20%, #12040f'),
    linear(
      166,
      '#1c0618 16%, #b8609f 17% 22%, #1c0618 23% 28%, #c96eae 29% 34%, #1c0618 35% 40%, #d67ab8 41% 46%, #1c0618 47% 52%, #b8609f 53% 58%, #1c0618 59% 64%, #94477f 65% 70%, #1c0618 71%',
    ),
  ]),
  // A low sun draws a streak across the lens.
  banner('banner-golden-hour', 'Золотой час', 'mountains', [
    oval(70, 46, 62, 3, '#fffdf0, #ffe9a880 45%, #0000'),
    disc(70, 46, 85, '#fffdf0 7%, #ffdf80cc 14%, #ffb83d4d 45%, #0000'),
    linear(180, '#8a4f1c, #e0932b 40%, #f7bd4f 62%, #6b3510'),
  ]),
  // A ball, a paddle and the net between the players.
  banner('banner-retro-arcade', 'Ретро-аркада', 'grid', [
    disc(68, 30, 5, '#fde047 90%, #0000'),
    oval(89, 42, 1.3, 19, '#22d3ee 90%, #0000'),
    linear(
      90,
      '#f43f5e 1.5%, #fb923c 1.5% 3%, #fde047 3% 4.5%, #0c0728 4.5% 49.6%, #8b7fd6 49.6% 50.4%, #150a3a 50.4% 95.5%, #4ade80 95.5% 97%, #22d3ee 97% 98.5%, #a855f7 98.5%',
    ),
  ]),
  // A sinkhole, drawn in terraces like a sea chart.
  banner('banner-deep-teal', 'Глубокий тил', 'waves', [
    oval(70, 42, 24, 26, '#010f14 45%, #03242c 46.5% 98.5%, #0000'),
    oval(64, 44, 68, 78, '#053942 50%, #07505a 50.6% 68%, #0a6a72 68.6% 84%, #0e858a 84.6% 99.4%, #0000'),
    linear(135, '#17a3a3, #0f8f94'),
  ]),
  // A slice at the edge of the picture: flesh, pith and peel.
  banner('banner-blood-orange', 'Красный апельсин', 'waves', [
    disc(100, 0, 84, '#7a0619, #c9182b 44%, #f2502b 80%, #ffe8cc 81% 88%, #ff8c1a 89%, #f2690d 99.4%, #0000'),
    linear(120, '#3d0710, #8f1a14 55%, #c9401a'),
  ]),
  // Soft clouds in a clear sky.
  banner('banner-celestial-blue', 'Небесная лазурь', 'stars', [
    oval(76, 36, 26, 13, '#fffffff2 15%, #ffffff80 55%, #0000'),
    oval(52, 52, 34, 8, '#ffffffd9 10%, #0000'),
    linear(180, '#1259cc, #3b9bf5 48%, #a5dcff'),
  ]),
  // Four petals drawn in neon.
  banner('banner-cyber-rose', 'Кибер-роза', 'grid', [
    oval(66, 42, 23, 17, '#ff2d8a26 72%, #ff2d8a80 86%, #ffd6ea 90%, #ff2d8a66 94%, #0000'),
    oval(66, 42, 9.6, 41, '#ff2d8a40 68%, #ff2d8a80 85%, #ffd6ea 90%, #ff2d8a66 95%, #0000'),
    linear(145, '#12030f, #3d0829 60%, #16041a'),
  ]),
  // Fog lies between wooded ridges.
  banner('banner-forest-mist', 'Лесной туман', 'mountains', [
    oval(74, 52, 60, 10, '#e6f2ead9, #0000'),
    oval(24, 30, 56, 8, '#dcebe2b3, #0000'),
    linear(174, '#a9c4b5, #86a896 20%, #4f7a66 20.4%, #7fa391 36%, #2f5c49 36.4%, #5c8572 54%, #173b2d 54.4%, #0a2018'),
  ]),
  // A ringed planet hangs over the horizon.
  banner('banner-violet-horizon', 'Фиолетовый горизонт', 'mountains', [
    oval(66, 38, 34, 5, '#0000 58%, #f5d0fecc 62% 74%, #0000 77%, #d8b4fe99 82% 96%, #0000'),
    disc(66, 38, 27, '#b388f7, #7c3aed 70%, #4c1d95 98%, #0000'),
    linear(180, '#12062e, #3b1585 45%, #c26bf0 68%, #1e0a45'),
  ]),
  // Heat has coloured a brushed metal bar.
  banner('banner-titanium-glow', 'Титановое свечение', 'grid', [
    oval(60, 40, 80, 9, '#ffffff73, #0000'),
    oval(55, 40, 160, 46, '#0000 45%, #0b0d12b3 74%, #0b0d12 76%'),
    linear(98, '#3d434d, #8f97a3 26%, #d1b070 42%, #a8608f 54%, #5248b8 64%, #3d9bd6 76%, #8a95a3 92%'),
  ]),
  // Rays of rose light stand upright in the night.
  banner('banner-aurora-rose', 'Розовое сияние', 'waves', [
    oval(50, -20, 130, 72, '#0a0620 35%, #0000'),
    oval(30, 128, 130, 78, '#080a22 84%, #7dffd066 90%, #0000'),
    linear(
      97,
      '#140a33, #5c1f70 14%, #24104a 21%, #d9489e 35%, #5c1f70 42%, #ff8ac9 55%, #8a2a85 61%, #f25cae 71%, #3d1560 80%, #b03a94 90%, #1c0c40',
    ),
  ]),
  // A white core and its flat shock wave.
  banner('banner-supernova', 'Сверхновая', 'stars', [
    oval(64, 40, 40, 13, '#0000 66%, #38bdf866 84%, #e0f7ff 91%, #0000'),
    disc(64, 40, 85, '#fff 7%, #ffe9a8 12%, #ff8a3dcc 22%, #d6246e73 42%, #4c1d9540 70%, #0000'),
    linear(135, '#05030f, #100628'),
  ]),
  // Two round hills.
  banner('banner-pastel-sage', 'Шалфейные холмы', 'mountains', [
    oval(24, 92, 52, 56, '#5c8266 60%, #7fa888 99.3%, #0000'),
    oval(80, 86, 50, 62, '#7fa587 55%, #a3c9a8 99.3%, #0000'),
    linear(180, '#c9dcd6, #f0eed9 55%'),
  ]),
  // A large, powdery sun behind a wisp of cloud.
  banner('banner-pastel-rose', 'Пудровый закат', 'waves', [
    oval(58, 47, 32, 4, '#f9e6e3 75%, #0000'),
    disc(70, 40, 28, '#fff1e3, #fbd9cc 97%, #0000'),
    linear(180, '#a888ad, #dfa8b6 42%, #efbfb5 66%, #8f6478'),
  ]),
  // A small moon and its path on still water.
  banner('banner-pastel-lavender', 'Лавандовый штиль', 'waves', [
    disc(70, 22, 7, '#fffaf0 92%, #0000'),
    oval(70, 62, 4, 18, '#fffaf0cc, #0000'),
    linear(180, '#8f84bd, #c4b5dc 30%, #e8dcf0 46%, #9488bf 46.5%, #5c548a'),
  ]),
  // Level bands of sand under a hazy sky.
  banner('banner-pastel-sand', 'Песочный горизонт', 'mountains', [
    oval(70, 36, 45, 22, '#fffaebcc, #0000'),
    linear(180, '#b9c6c9, #eee0c8 38%, #dcc49e 38.4% 46%, #cbae84 46.4% 56%, #b8976c 56.4% 70%, #8f7250 70.4%'),
  ]),
  // The pole star, with four long rays.
  banner('banner-pastel-sky', 'Северное небо', 'stars', [
    oval(72, 32, 14, 1.6, '#fff 10%, #0000'),
    oval(72, 32, 0.9, 28, '#fff 10%, #0000'),
    linear(180, '#3a5273, #6f95b5 45%, #b5d3e3 75%, #e3dcd0'),
  ]),
  // Three slabs of slate and a single copper line.
  banner('banner-nordic-minimal', 'Сдержанный сланец', 'grid', [
    linear(68, '#1c232c 38%, #28323e 38.1% 58%, #3a4756 58.1% 76%, #c9a07a 76.1% 76.5%, #566779 76.6%'),
  ]),
] as const satisfies readonly BannerPreset[];
