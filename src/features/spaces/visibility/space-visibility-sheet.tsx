import { useState } from 'react';
import type { SpaceVisibilityOverview } from '@/api/space-visibility-api';
import type { Space, SpaceVisibilityChange } from '@/model/types/spaces';
import { Sheet, SheetForm } from '@/ui/sheet';
import { ConfirmStep } from './confirm-step';
import { EditStep } from './edit-step';
import type { SpaceVisibilityDraft } from './use-space-visibility-draft';

export type SpaceVisibilityTarget = { kind: 'space'; spaceId: string } | { kind: 'device'; deviceId: string };

interface SpaceVisibilitySheetProps {
  /** Null closes the sheet. */
  target: SpaceVisibilityTarget | null;
  overview: SpaceVisibilityOverview;
  spaces: Space[];
  labelFor(space: Space): string;
  draft: SpaceVisibilityDraft;
  onClose(): void;
  onApplied(changes: SpaceVisibilityChange[]): void;
}

/** Selects which devices show a space, or which spaces a device shows, and asks for confirmation. */
export function SpaceVisibilitySheet(props: SpaceVisibilitySheetProps) {
  const { target, overview, spaces, labelFor, draft, onClose, onApplied } = props;
  const [lastTarget, setLastTarget] = useState<SpaceVisibilityTarget | null>(null);
  const [isConfirming, setConfirming] = useState(false);
  const [codeWord, setCodeWord] = useState('');
  const [deviceId, setDeviceId] = useState<string>();

  // Keeps rendering the last target during the closing animation.
  if (target && target !== lastTarget) {
    const { devices } = overview;
    const current = devices.find(({ isCurrent }) => isCurrent) ?? devices[0];
    setLastTarget(target);
    setConfirming(false);
    setCodeWord('');
    setDeviceId(target.kind === 'device' ? target.deviceId : current?.id);
  }

  const space = lastTarget?.kind === 'space' ? spaces.find(({ id }) => id === lastTarget.spaceId) : undefined;
  return (
    <Sheet
      label="Видимость пространств"
      visible={target !== null}
      onClosed={onClose}
      style={{ maxHeight: '88%' }}
    >
      <SheetForm style={{ paddingHorizontal: 20 }}>
        {isConfirming ? (
          <ConfirmStep
            overview={overview}
            spaces={spaces}
            labelFor={labelFor}
            draft={draft}
            codeWord={codeWord}
            onBack={() => setConfirming(false)}
            onApplied={onApplied}
            onClose={onClose}
          />
        ) : (
          <EditStep
            key={lastTarget?.kind === 'space' ? lastTarget.spaceId : lastTarget?.deviceId}
            space={space}
            deviceId={deviceId}
            onChooseDevice={setDeviceId}
            overview={overview}
            spaces={spaces}
            labelFor={labelFor}
            draft={draft}
            codeWord={codeWord}
            onChangeCodeWord={setCodeWord}
            onSave={() => setConfirming(true)}
          />
        )}
      </SheetForm>
    </Sheet>
  );
}
