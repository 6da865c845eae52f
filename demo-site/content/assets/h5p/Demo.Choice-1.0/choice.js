// @ts-nocheck
var Demo = Demo || {};

/** One question with one right answer. */
Demo.Choice = (function ($) {
    // Sets up one instance; nothing is drawn until attach is called. The earlier answer comes in
    // through extras.previousState, in the shape that getCurrentState returns.
    function Choice(params, contentId, extras) {
        H5P.EventDispatcher.call(this);
        this.params = params;
        this.contentId = contentId;
        // Index into params.answers, or undefined while nothing is chosen. Index 0 is a real
        // answer, so tests compare with undefined instead of asking whether the value is truthy.
        this.chosen = extras && extras.previousState ? extras.previousState.chosen : undefined;
    }

    // This replaces the whole prototype, so it has to run before the methods below are added.
    Choice.prototype = Object.create(H5P.EventDispatcher.prototype);
    Choice.prototype.constructor = Choice;

    Choice.prototype.attach = function ($container) {
        var self = this;
        var $card = $('<form class="demo-card"></form>').append($('<p></p>').html(this.params.question));

        this.params.answers.forEach(function (answer, index) {
            var $input = $('<input type="radio" name="answer">')
                .prop('checked', self.chosen === index)
                .on('change', function () {
                    // Stored before the event goes out, so a listener that asks for the score or
                    // the state gets the new choice.
                    self.chosen = index;
                    self.triggerXAPI('interacted');
                });
            $card.append($('<label></label>').append($input, $('<span></span>').html(answer.text)));
        });
        $card.append(
            Demo.Look.button('Check', function () {
                // $result is assigned further down in attach, which is done by the time anybody
                // can click.
                self.trigger(self.createAnswer());
                $result.text(self.getScore() ? 'That is right.' : 'Not quite.');
                self.trigger('resize');
            }),
        );
        var $result = $('<p role="status"></p>').appendTo($card);

        $container.append($card);
        this.setActivityStarted();
        this.trigger('resize');
    };

    Choice.prototype.getScore = function () {
        // The test for undefined comes first, because answers[undefined].correct would throw.
        return this.chosen !== undefined && this.params.answers[this.chosen].correct ? 1 : 0;
    };

    Choice.prototype.getMaxScore = function () {
        return 1;
    };

    Choice.prototype.getCurrentState = function () {
        return this.chosen === undefined ? undefined : { chosen: this.chosen };
    };

    Choice.prototype.createAnswer = function () {
        var event = this.createXAPIEventTemplate('answered');
        var definition = event.getVerifiedStatementValue(['object', 'definition']);
        var answers = this.params.answers;

        // Extends the definition inside the statement in place. Choice ids are indexes as strings,
        // and so are the pattern and the response: if the second answer is right, the pattern is
        // ['1'].
        $.extend(definition, {
            interactionType: 'choice',
            description: { 'en-US': $('<p>').html(this.params.question).text() },
            choices: answers.map(function (answer, index) {
                return { id: String(index), description: { 'en-US': $('<p>').html(answer.text).text() } };
            }),
            correctResponsesPattern: [
                String(
                    answers.findIndex(function (answer) {
                        return answer.correct;
                    }),
                ),
            ],
        });
        // Creates statement.result, so it must come before the response is written to it.
        event.setScoredResult(this.getScore(), this.getMaxScore(), this, true, this.getScore() === 1);
        event.data.statement.result.response = this.chosen === undefined ? '' : String(this.chosen);

        return event;
    };

    Choice.prototype.getXAPIData = function () {
        return { statement: this.createAnswer().data.statement };
    };

    return Choice;
})(H5P.jQuery);
