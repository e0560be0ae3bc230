import { glow, linear, oval } from '../gradientCss';
import { makeGradientBg, type ProfileBackground } from './makers';

/** The banner hides the upper third of the card, so each idea lives lower down. Where text can stand, it stays dark. */
export const GRADIENT_BACKGROUNDS = [
  // Violet space cooling into blue.
  makeGradientBg(
    'grad-cosmic',
    'Космос неон',
    [linear(155, '#1b1040, #0d1636 52%, #07192d')],
    '#43187a, #152b69 55%, #0b486b',
    'rgb(168 85 247 / 0.5)',
    '#0d1636',
  ),
  // The last pink light in one corner.
  makeGradientBg(
    'grad-sunset',
    'Закатный мрак',
    [glow(85, 18, '#f472b63d, #0000 48%'), linear(165, '#27123a, #14122e 50%, #080d1e')],
    '#be185d, #4c1d95 55%, #0f172a',
    'rgb(244 114 182 / 0.45)',
    '#14122e',
  ),
  // A curtain of light, sharp below and soft above.
  makeGradientBg(
    'grad-aurora',
    'Северное сияние',
    [
      oval(100, 118, 170, 70, '#0000 58%, #6ef0be70 61%, #10b98147 67%, #7c3aed2e 84%, #0000'),
      linear(170, '#040a1c, #041a24'),
    ],
    '#3b2a8c 10%, #1fd79b 60%, #04202c 68%',
    'rgb(52 211 153 / 0.45)',
    '#04131f',
  ),
  // Two neon signs in opposite corners.
  makeGradientBg(
    'grad-cyber',
    'Кибер-Токио',
    [
      glow(90, 80, '#22d3ee33, #0000 50%'),
      glow(10, 15, '#ec48993d, #0000 45%'),
      linear(170, '#1b0a28, #0c1026 55%, #050a18'),
    ],
    '#ec4899, #6366f1 55%, #06b6d4',
    'rgb(236 72 153 / 0.5)',
    '#0c1026',
  ),
  // Low sunlight falls through a window in two beams.
  makeGradientBg(
    'grad-gold',
    'Золотой час',
    [
      glow(100, 35, '#fbbf2433, #0000 55%'),
      linear(148, '#140e06 42%, #4a330d 44%, #35250a 56%, #181006 57% 61%, #3d2a0b 62%, #281b08 74%, #110c05 76%'),
    ],
    '#3a2408 25%, #f0b23a 50%, #4a2c08 75%',
    'rgb(251 191 36 / 0.45)',
    '#1a1207',
  ),
  // The low polar sun stands as a pillar over the ice.
  makeGradientBg(
    'grad-arctic',
    'Арктика',
    [
      oval(72, 84, 9, 34, '#d5f0ff80, #7dd3fc26 55%, #0000'),
      linear(180, '#04111f 30%, #0d3350 76%, #2a6485 84%, #a5dcf5 84.2%, #173f5a 84.6%, #081c2e'),
    ],
    '#0a2c4a 20%, #bfe6f7 62%, #2a7fb0 64%',
    'rgb(125 211 252 / 0.45)',
    '#071a2b',
  ),
  // A red moon in its haze.
  makeGradientBg(
    'grad-crimson',
    'Кровавая луна',
    [glow(78, 70, '#8f1626, #69101e 16%, #e11d4847 16.4%, #7f1d1d26 32%, #0000 60%'), linear(170, '#1c070d, #0b0407')],
    '#c81e32 34%, #3d0812 36%, #12040a',
    'rgb(244 63 94 / 0.48)',
    '#16060b',
  ),
  // Two clouds of gas cross each other.
  makeGradientBg(
    'grad-nebula',
    'Туманность',
    [
      oval(66, 66, 34, 34, '#d946ef45, #7e22ce26 55%, #0000'),
      oval(36, 76, 80, 13, '#38bdf847, #4f46e526 55%, #0000'),
      linear(160, '#120b30, #070718'),
    ],
    '#1d2a8a, #b03bc4 50%, #123a6b',
    'rgb(192 132 252 / 0.48)',
    '#0e0a26',
  ),
  // A bent neon tube.
  makeGradientBg(
    'grad-mint',
    'Мятный неон',
    [
      glow(100, 100, '#0000 26%, #2dd4a72b 37%, #8cffdbb3 37.6% 38%, #2dd4a72b 38.6%, #0000 52%'),
      linear(165, '#06211e, #040f10'),
    ],
    '#06302b 42%, #7dffd6 50%, #06302b 58%',
    'rgb(94 234 212 / 0.48)',
    '#051816',
  ),
  // The sun half sunk at the foot of the card.
  makeGradientBg(
    'grad-peach',
    'Тёплый закат',
    [
      glow(50, 102, '#d9773d, #b04f34 15%, #fb71554d 15.4%, #0000 52%'),
      linear(180, '#170c22 30%, #2e1226 70%, #451a22'),
    ],
    '#5a2050, #f2775a 62%, #ffc98a',
    'rgb(251 146 60 / 0.45)',
    '#1f0f1c',
  ),
  // A heavy cloud, and a bolt that leaves it.
  makeGradientBg(
    'grad-violet-storm',
    'Лиловая гроза',
    [
      oval(55, 28, 110, 36, '#130b2b 70%, #2b175c 90%, #0000'),
      linear(104, '#0d0820 45%, #2c1763 68.5%, #b79cf5 69%, #2c1763 69.5%, #0d0820 90%'),
    ],
    '#2a1263 47%, #e6d4ff 50%, #3b1a80 53%',
    'rgb(167 139 250 / 0.5)',
    '#120a2a',
  ),
  // Lime warning stripes across one corner.
  makeGradientBg(
    'grad-toxic',
    'Кибер-лайм',
    [
      glow(100, 100, '#a3e63524, #0000 55%'),
      linear(
        135,
        '#0c1507, #080d05 72%, #4a6e12 72.2% 76%, #080d05 76.2% 80%, #3d5c10 80.2% 84%, #080d05 84.2% 88%, #31490d 88.2% 92%, #080d05 92.2%',
      ),
    ],
    '#101a06 55%, #a3e635 56%, #3f6212',
    'rgb(163 230 53 / 0.48)',
    '#0b1206',
  ),
  // A black disc in its ring of light.
  makeGradientBg(
    'grad-deep-space',
    'Горизонт событий',
    [
      glow(88, 104, '#010208 27%, #ffe2b8cc 27.4%, #fb923c57 30%, #7c3aed38 44%, #0000 72%'),
      linear(165, '#05050f, #0c0a24'),
    ],
    '#1a1150 30%, #e08a4a 68%, #03030a 70%',
    'rgb(251 191 120 / 0.4)',
    '#080718',
  ),
  // Cold and heat press against one seam.
  makeGradientBg(
    'grad-ice-fire',
    'Лёд и пламя',
    [
      oval(50, 10, 140, 62, '#0d0e1c 45%, #0000'),
      linear(98, '#06142a, #0f4468 49%, #0a0a14 49.6% 50.4%, #6b230c 51%, #1c0808'),
    ],
    '#38bdf8 20%, #1a1030 50%, #f9661e 80%',
    'rgb(251 146 60 / 0.45)',
    '#0d0e1c',
  ),
  // The folds of a heavy curtain.
  makeGradientBg(
    'grad-velvet',
    'Королевский бархат',
    [
      oval(50, 0, 150, 70, '#170826 30%, #0000'),
      linear(
        94,
        '#12061f, #34104f 13%, #12061f 24%, #3f1460 42%, #150724 53%, #2f0e49 68%, #10051c 77%, #3a1258 91%, #150724',
      ),
    ],
    '#2c0a4a 15%, #8b2fc9 45%, #22073a 70%',
    'rgb(192 132 252 / 0.45)',
    '#170826',
  ),
  // Rings spread over glowing water.
  makeGradientBg(
    'grad-lagoon',
    'Ночная лагуна',
    [
      oval(
        62,
        84,
        80,
        15,
        '#22d3ee59, #0000 14%, #22d3ee47 27%, #0000 30%, #22d3ee33 54%, #0000 58%, #22d3ee21 92%, #0000',
      ),
      linear(180, '#040f1e 40%, #052c38 82%, #041c28'),
    ],
    '#04223a 20%, #0fb5b5 70%, #04303f',
    'rgb(34 211 238 / 0.45)',
    '#041822',
  ),
  // A bough under a haze of blossom.
  makeGradientBg(
    'grad-sakura-night',
    'Ночная сакура',
    [
      oval(110, 124, 100, 50, '#0000 95%, #0a0512 95.6% 98.4%, #0000 99%'),
      oval(74, 78, 70, 20, '#f9a8d473, #be3d8447 50%, #0000'),
      linear(170, '#0c0d26, #1a0c22'),
    ],
    '#141238 35%, #a23a78 70%, #f9a8d4',
    'rgb(249 168 212 / 0.45)',
    '#130c22',
  ),
  // A striped sun sinks into the dark.
  makeGradientBg(
    'grad-synthwave',
    'Ретро-волна',
    [
      linear(
        180,
        '#0000 77%, #1d0934 77% 77.8%, #0000 77.8% 81%, #1d0934 81% 82.4%, #0000 82.4% 85%, #1d0934 85% 87%, #22d3ee88 87% 87.3%, #0a0620 87.3%',
      ),
      glow(50, 84, '#b8552f, #94205f 20%, #ec489933 20.4%, #0000 50%'),
    ],
    '#3b0f78, #ff3d9a 58%, #120630 60%',
    'rgb(236 72 153 / 0.5)',
    '#140728',
  ),
  // Light slides over two folds of silk.
  makeGradientBg(
    'grad-monolith',
    'Серебряный шёлк',
    [
      oval(-20, 40, 130, 52, '#0000 62%, #cbd5e133 88%, #0000 96%'),
      oval(120, 112, 130, 46, '#0000 55%, #cbd5e13d 84%, #0000 92%'),
      linear(160, '#181c24, #0c0e12'),
    ],
    '#232833 20%, #aab4c4 52%, #1b1f28 66%',
    'rgb(203 213 225 / 0.4)',
    '#12151b',
  ),
  // Two berries with glowing skins.
  makeGradientBg(
    'grad-toxic-berry',
    'Неоновая ягода',
    [
      glow(84, 82, '#3d0a3a, #6b1055 13%, #f0409fa6 14.6%, #ec489926 15.2%, #0000 30%'),
      glow(52, 93, '#220d4a, #3c1680 9%, #a06bffa6 10.4%, #8b5cf626 11%, #0000 24%'),
      linear(165, '#1c0828, #0e0516'),
    ],
    '#2a0a4a 30%, #e0219a 66%, #5b21b6 68%',
    'rgb(232 121 249 / 0.5)',
    '#16071f',
  ),
  // A crack, heated in a single place.
  makeGradientBg(
    'grad-volcano',
    'Лавовый разлом',
    [
      glow(72, 82, '#ff6e1e4d, #0000 38%'),
      linear(156, '#0f0808 30%, #240a08 58%, #5c1407 74%, #b23c0a 79%, #f58a2e 80%, #160605 80.3%, #0c0606'),
    ],
    '#2a0b08 25%, #f0600f 62%, #1c0706 66%',
    'rgb(249 115 22 / 0.45)',
    '#150808',
  ),
  // Broken sheets of ice, each with a bright edge.
  makeGradientBg(
    'grad-nordic',
    'Скандинавский лёд',
    [
      linear(
        32,
        '#0e1e2e, #24465f 16%, #7fb0cc 16.2%, #0c1927 16.5%, #1b374d 33%, #56819c 33.2%, #0b1724 33.5%, #142a3c 52%, #34546b 52.2%, #0a141f 52.5%',
      ),
    ],
    '#16324a 44%, #a9d3e8 46%, #2a5573',
    'rgb(147 197 253 / 0.42)',
    '#0b1622',
  ),
  // Night thins out into rose and gold.
  makeGradientBg(
    'grad-pastel-dawn',
    'Пастельный рассвет',
    [oval(20, 104, 100, 22, '#f0cfa84d, #0000'), linear(180, '#161a26 35%, #28243a 68%, #46323f 90%, #523c3e')],
    '#4a5578, #c99aa8 60%, #ecd0ae',
    'rgb(223 168 182 / 0.32)',
    '#1b1b28',
  ),
  // Two banks of fog.
  makeGradientBg(
    'grad-pastel-sage-mist',
    'Шалфейный туман',
    [
      oval(20, 64, 90, 7, '#a3c9a833, #0000'),
      oval(84, 85, 100, 10, '#bdd4b540, #0000'),
      linear(180, '#141c18, #1a261f'),
    ],
    '#2c4034 15%, #a3c9a8 55%, #3d5645',
    'rgb(163 201 168 / 0.32)',
    '#151e19',
  ),
  // Pleats catch the light, one after another.
  makeGradientBg(
    'grad-pastel-lavender-silk',
    'Лавандовый шёлк',
    [
      oval(0, 0, 150, 85, '#1a1826 35%, #0000'),
      linear(
        112,
        '#1a1826 30%, #39324f 46%, #1c1a2a 48%, #453c5e 62%, #201d30 64%, #4f456b 77%, #242035 79%, #453c5e 92%, #1c1a2a 94%',
      ),
    ],
    '#38315a 30%, #c4b5dc 48%, #4b4270 80%',
    'rgb(196 181 220 / 0.32)',
    '#1a1826',
  ),
  // Two spoonfuls of cream, one over the other.
  makeGradientBg(
    'grad-pastel-peach-cream',
    'Персиковый крем',
    [
      oval(18, 104, 68, 17, '#57433a 70%, #695246 98.5%, #0000'),
      oval(88, 100, 72, 27, '#3a2620 60%, #51342a 99%, #0000'),
      linear(170, '#1d1615, #261b18'),
    ],
    '#f0d9c0 30%, #d99f85 34%, #5a3a32',
    'rgb(230 184 162 / 0.32)',
    '#211917',
  ),
  // Level strata of slate.
  makeGradientBg(
    'grad-pastel-nordic',
    'Тихий сланец',
    [
      linear(
        176,
        '#14191f, #181e26 60%, #1f2832 60.1%, #1c242d 73%, #283340 73.1%, #242e3a 84%, #344251 84.1%, #2b3744',
      ),
    ],
    '#6f8498 33%, #3a4856 34%, #1f2830',
    'rgb(159 180 199 / 0.32)',
    '#161b22',
  ),
] as const satisfies readonly ProfileBackground[];
