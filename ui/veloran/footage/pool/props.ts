import type { FootageFile } from '../../../../common/films/footage.ts';
import type { QualityReview } from '../../../../common/films/footage-scan.ts';
import type { Section } from '../../../../common/films/sections.ts';
import type { FootageShortage } from '../../../film/model/footage-capacity.ts';

/** What a screen gives the pool that it shows. */
export interface FootagePoolProps {
  files: FootageFile[];
  /**
   * Hears of every edit; the list it gets is the whole one. Files that were found elsewhere come with
   * their new paths by their old ones.
   */
  onFilesChange?: (files: FootageFile[], moved: Map<string, string>) => void;
  /** The paths of new files, before they are read. */
  onFilesImported?: (paths: string[]) => void;
  /** For tags that are remembered from elsewhere. */
  transformImportedFiles?: (files: FootageFile[]) => FootageFile[];

  /** Without them the pool keeps a list of its own. */
  sections?: Section[];
  onSectionsChange?: (sections: Section[]) => void;
  allowSectionAdd?: boolean;
  /** Removing a section takes its clips away with it. */
  removeSectionFiles?: boolean;
  /** Offered when a section is added. */
  projectSections?: Section[];

  allowAdd?: boolean;
  compactDropCopy?: boolean;
  compactLayout?: boolean;
  showSelectionHint?: boolean;
  /** Its clips go into the film as they were filmed: to mark moments in them would change nothing. */
  takesWhole?: boolean;
  /** An import tells of itself in a line instead of covering the window. */
  inlineLoading?: boolean;
  onLoadingChange?: (busy: boolean) => void;
  /** Hears of each clip that the pointer comes to. */
  onClipPointed?: (clip: FootageFile) => void;

  recommendationsEnabled?: boolean;
  /** Another key: there are new recommendations. */
  recommendationKey?: string;
  /** The same files in the same order, with the tags proposed for them. */
  recommendFiles?: (files: FootageFile[]) => FootageFile[];
  qualityReview?: QualityReview | null;

  capacityShortages?: Pick<FootageShortage, 'label' | 'missing'>[];
  capacityAttention?: boolean;
  onAdjustSections?: () => void;

  onGenerate?: () => void;
  generateLabel?: string;
  generateDisabled?: boolean;
}
