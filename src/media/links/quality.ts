/*
 * Builds the quality menu for a track and works out the picture size for a chosen entry. The menu
 * has three sources: fixed tiers for embedded players, the server's own streams, or tiers up to
 * the film's height. The chosen entry's id then leads back to a height, by which the picture is
 * scaled.
 */
import type { EmbedProvider, MediaKind } from '../../../protocol/media/links';

export interface QualityOption {
  id: string;
  label: string;
  /** 0 where an embedded player chooses by itself. */
  height: number;
  /** A stream of its own, where the server has one. */
  src?: string;
}

export interface PictureSize {
  width: number;
  height: number;
}

interface QualitySource {
  kind: MediaKind;
  src: string;
  originalSrc?: string;
  embedProvider?: EmbedProvider;
  embedUrl?: string;
  qualities?: QualityOption[];
}

/**
 * Ordered from high to low; the filters below keep this order, and the menu shows it.
 */
export const STANDARD_QUALITY_TIERS: readonly QualityOption[] = [1080, 720, 480, 360, 240].map((height) => ({
  id: `${height}p`,
  label: `${height}p`,
  height,
}));

/**
 * The type admits undefined so that a track's optional provider can be looked up directly.
 */
const EMBEDS_WITHOUT_CHOICE: readonly (EmbedProvider | undefined)[] = ['rutube', 'vimeo', 'dailymotion'];
const LOWEST_EMBED_HEIGHT = 360;
const ASSUMED_HEIGHT = 720;

export function buildQualityOptions(track: QualitySource | null, width: number, height: number): QualityOption[] {
  if (track?.kind !== 'video') return [];
  if (track.embedUrl) {
    if (EMBEDS_WITHOUT_CHOICE.includes(track.embedProvider)) return [];
    const tiers = STANDARD_QUALITY_TIERS.filter((tier) => tier.height >= LOWEST_EMBED_HEIGHT);
    return [{ id: 'auto', label: 'Авто', height: 0 }, ...tiers];
  }
  if (track.qualities?.length) {
    // The label names the best height known. With streams of 480 and 360 and no picture yet, the
    // assumed 720 wins; once a picture of 360 plays, it is 480.
    const top = Math.max(height || ASSUMED_HEIGHT, ...track.qualities.map((one) => one.height || ASSUMED_HEIGHT));
    return [{ ...autoOption(top), src: track.originalSrc ?? track.src }, ...track.qualities];
  }
  // Before the film's size is known there is nothing to compare the tiers with, so no menu is
  // offered.
  if (width <= 0 || height <= 0) return [];
  return [autoOption(height), ...STANDARD_QUALITY_TIERS.filter((tier) => tier.height <= height)];
}

/** The size to show the picture at: never above its own, and with an even width, as films have. */
export function computeEffectiveDimensions(
  width: number,
  height: number,
  qualityId: string,
  options: readonly QualityOption[],
): PictureSize {
  const chosen = qualityId === 'auto' ? 0 : options.find(({ id }) => id === qualityId)?.height;
  // An unknown id, like "auto", has no height here and leaves the size as it is. This also returns
  // 0×0 before the division below.
  if (!chosen || chosen >= height) return { width, height };
  return { width: Math.max(2, 2 * Math.round((width * chosen) / height / 2)), height: chosen };
}

function autoOption(height: number): QualityOption {
  return { id: 'auto', label: `Авто (${height}p)`, height };
}
