/*
 * Draws the row of tabs above the CRM page and holds their texts. The chosen tab belongs to the
 * caller: a click or an arrow key reports an id through onChoose, and the row changes when the new
 * choice comes back as a prop.
 */
import './crm-tabs.css';
import { ChartLine, CircleUserRound, type LucideIcon, Rows3 } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { moveFocus } from '../../kit/move-focus.ts';

export type CrmTab = 'deliveries' | 'projects' | 'couples';

interface TabEntry {
  /**
   * The view also stores this id to remember the tab, so a renamed one is no longer found there.
   */
  id: CrmTab;
  name: string;
  icon: LucideIcon;
  summary: string;
  description: string;
}

export const CRM_TABS: readonly TabEntry[] = [
  {
    id: 'deliveries',
    name: 'Deliveries',
    icon: ChartLine,
    summary: 'Track every couple, every version, and every delivery in one place.',
    description:
      'The spreadsheet every filmmaker keeps on the side - couples, dates and revision rounds - lives here instead.',
  },
  {
    id: 'projects',
    name: 'Projects',
    icon: Rows3,
    summary: 'Every wedding you cut, archived and ready to reopen.',
    description:
      'Reopen any project months later and pick up exactly where you left off. Nothing gets lost between seasons.',
  },
  {
    id: 'couples',
    name: 'Couples',
    icon: CircleUserRound,
    summary: 'Every couple, their wedding date and their delivery status in one list.',
    description:
      'Who got their film, who is waiting on revisions, and who you still need to send - clear at a glance.',
  },
];

interface Props {
  chosen: CrmTab;
  onChoose: (tab: CrmTab) => void;
}

/**
 * The tab that the focus moves to is clicked as well, so the arrows choose and don't just move.
 * When no tab is returned, nothing is chosen.
 */
const press = (event: KeyboardEvent<HTMLElement>) =>
  moveFocus(event, ['ArrowLeft', 'ArrowRight'])?.click();

/**
 * The Tab key stops at the chosen tab alone; the others have tabIndex -1 and are reached with the
 * arrows. The label keeps a screen reader from reading both longer texts as the button's name.
 */
export const CrmTabs = ({ chosen, onChoose }: Props) => (
  <div className="crm-tabs" role="tablist" aria-label="Studio views" onKeyDown={press}>
    {CRM_TABS.map(({ id, name, icon: Icon, summary, description }) => (
      <button
        key={id}
        type="button"
        role="tab"
        className="crm-tab"
        aria-label={name}
        title={description}
        aria-selected={id === chosen}
        tabIndex={id === chosen ? 0 : -1}
        onClick={() => onChoose(id)}
      >
        <span className="crm-chip">
          <Icon aria-hidden="true" />
        </span>
        <b>{name}</b>
        <span className="crm-summary">{summary}</span>
        <span>{description}</span>
      </button>
    ))}
  </div>
);
