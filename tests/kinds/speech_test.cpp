// Text To Speech on a computer without a voice: nobody is held up, and the designer reads what would have been said.
#include "sound_stage.h"

using namespace stage;

// Plays the action with no voice at hand and reads the collected warnings, which stand in for the
// spoken words.
class SpeechTest : public SoundStage {
protected:
	static constexpr const char *SAY = "SCTextToSpeechAction";

	void SetUp() override {
		SoundStage::SetUp();
		// Set on a throwaway action and later read from another, so the flag is shared by the
		// whole kind and would otherwise carry over from the test before.
		make(SAY)->call("set_said_there_is_no_voice", false);
	}
};

TEST_F(SpeechTest, ItsLines) {
	expect_summaries({
			{SAY, {}, "Say \"Hello\""},
			{SAY, {{"text", "  Turn\nleft "}}, "Say \"Turn left\""},
			{SAY, {{"text_variable", "score"}}, "Say [score]"},
	});
	expect_complaints(
			{{SAY, {{"text", " \n"}, {"wait_until_said", true}}, "Text To Speech on Machine has no words to"}});
}

TEST_F(SpeechTest, SaysItsWordsAsAsked) {
	const std::pair<Settings, const char *> cases[] = {
			{{{"text", "{score} points for {target}"}}, "so \"5 points for Hero\" is not heard"},
			{{{"text_variable", "score"}}, "so \"5\" is not heard"}};
	for (const auto &[settings, words] : cases) {
		// Once the flag stands there is no further message, so without clearing it the second case
		// would find no warning.
		make(SAY)->call("set_said_there_is_no_voice", false);
		warnings.clear();
		play(Array::make(make(SAY, settings)), {{"score", 5}}, hero);
		ASSERT_EQ(warnings.size(), 1u) << words;
		EXPECT_NE(warnings[0].find(words), std::string::npos) << warnings[0];
	}
}

TEST_F(SpeechTest, WithoutAVoiceTheGameGoesOnAfterOneMessage) {
	for (int i = 0; i < 3; i++) {
		// Each of the three may wait for its words, yet is done within 0.1 seconds, and one
		// message covers them all.
		EXPECT_LT(seconds_until_done(wait_for(make(SAY, {{"wait_until_said", true}}))), 0.1);
	}
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with(
			"Text To Speech on Machine: this computer has no voice to speak with, so \"Hello\" is not heard, and"));
	EXPECT_TRUE(make(SAY)->call("said_there_is_no_voice"));
}
