/*
 * Connects question types and question behaviours of plug-ins to the components that show them.
 * Both handlers take their name and type from the constructor, and import the component only when
 * asked for it.
 */
import type { Type } from '@angular/core';
import { CoreQuestionBehaviourBaseHandler } from '@core/features/question/classes/base-behaviour-handler';
import { CoreQuestionBaseHandler } from '@core/features/question/classes/base-question-handler';

export class CoreSitePluginsQuestionHandler extends CoreQuestionBaseHandler {
    constructor(
        public override name: string,
        public override type: string,
    ) {
        super();
    }

    override async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/init/question')).CoreSitePluginsQuestionComponent;
    }
}

export class CoreSitePluginsQuestionBehaviourHandler extends CoreQuestionBehaviourBaseHandler {
    constructor(
        public override name: string,
        public override type: string,
        /** Whether the behaviour shows anything. */
        readonly hasTemplate: boolean,
    ) {
        super();
    }

    override async handleQuestion(): Promise<Type<unknown>[] | undefined> {
        // Without a template the answer is undefined rather than an empty list, and the import
        // doesn't run at all.
        return this.hasTemplate
            ? [(await import('../../components/init/question')).CoreSitePluginsQuestionBehaviourComponent]
            : undefined;
    }
}
