/*
 * Lists the saved projects in a popover behind a button, with a row for each and a last button
 * that leads to all of them. It holds no state of its own: the popover keeps track of being open,
 * and each press goes to the caller's handlers. Opening a project or showing them all closes the
 * panel first, while removing one leaves it open.
 */
import './projects-panel.css';
import { ChevronRight } from 'lucide-react';
import { Button } from './controls.tsx';
import { closePopover, Popover } from './popover.tsx';
import { RemoveButton } from './remove-button.tsx';

export interface ListedProject {
  id: string;
  name: string;
  /** How much is in it and from when, or that it is a draft. */
  note: string;
  /**
   * Only sets the class of the row's dot; a project that is not ready can be opened all the same.
   */
  ready: boolean;
}

interface Props {
  projects: readonly ListedProject[];
  /**
   * Without it no row is marked as current.
   */
  currentId?: string;
  onShow?: () => void;
  onOpen: (id: string) => void;
  onRemove: (id: string) => void;
  /** Shows them in a view of their own. */
  onShowAll: () => void;
}

/** The saved projects, under their button at the end of the rail. */
export const ProjectsPanel = ({
  projects,
  currentId,
  onShow,
  onOpen,
  onRemove,
  onShowAll,
}: Props) => (
  <Popover
    className="vel-projectspanel"
    onShow={onShow}
    trigger={(props) => (
      <Button
        className={`vel-railbtn ${props['aria-expanded'] ? 'is-open' : ''}`}
        kind="quiet"
        size="small"
        title="Saved projects"
        {...props}
      >
        Projects
      </Button>
    )}
  >
    {projects.length === 0 && <p>No saved projects yet</p>}
    {projects.map(({ id, name, note, ready }) => (
      <div key={id} className={`vel-projectrow ${id === currentId ? 'is-current' : ''}`}>
        <button
          type="button"
          title={name}
          aria-current={id === currentId || undefined}
          onClick={(event) => {
            // This hides the panel at once, but its rows are taken out only at the toggle event
            // that follows.
            closePopover(event.currentTarget);
            onOpen(id);
          }}
        >
          <i className={ready ? 'is-ready' : undefined} />
          <span>
            {name}
            <small>{note}</small>
          </span>
        </button>
        <RemoveButton label="Delete project" size="small" onRemove={() => onRemove(id)} />
      </div>
    ))}
    <button
      type="button"
      className="vel-allprojects"
      onClick={(event) => {
        closePopover(event.currentTarget);
        onShowAll();
      }}
    >
      All projects
      <ChevronRight aria-hidden="true" />
    </button>
  </Popover>
);
